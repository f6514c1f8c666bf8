import { Tabs as Radix } from 'radix-ui';
import type { ReactNode } from 'react';
import { useLanguage } from '../../contexts/language.tsx';

interface TabsProps<Id extends string> {
  value: Id;
  onChange: (id: Id) => void;
  tabs: readonly { id: Id; label: ReactNode }[];
  /** The content of the tab that is open. */
  children: ReactNode;
}

export function Tabs<Id extends string>({ value, onChange, tabs, children }: TabsProps<Id>) {
  const { dir } = useLanguage();
  return (
    <Radix.Root dir={dir} value={value} onValueChange={id => onChange(id as Id)} className="tabs-root">
      <Radix.List className="tabs">
        {tabs.map(tab => (
          <Radix.Trigger key={tab.id} value={tab.id} className="tab">
            {tab.label}
          </Radix.Trigger>
        ))}
      </Radix.List>
      <Radix.Content key={value} value={value}>
        {children}
      </Radix.Content>
    </Radix.Root>
  );
}

import { Tabs as Radix } from 'radix-ui';
import type { MouseEvent, ReactNode } from 'react';
import { useLanguage } from '../../contexts/language.tsx';

interface TabsProps<Id extends string> {
  value: Id;
  onChange: (id: Id) => void;
  tabs: readonly { id: Id; label: ReactNode }[];
  /** The content of the tab that is open. */
  children: ReactNode;
}

/** Radix focuses the tab by script, for which the browser would draw a focus ring as for a key. */
const focusWithoutRing = ({ currentTarget }: MouseEvent<HTMLElement>) =>
  currentTarget.focus({ focusVisible: false });

export function Tabs<Id extends string>({ value, onChange, tabs, children }: TabsProps<Id>) {
  const { dir } = useLanguage();
  return (
    <Radix.Root dir={dir} value={value} onValueChange={id => onChange(id as Id)} className="tabs-root">
      <Radix.List className="tabs">
        {tabs.map(tab => (
          <Radix.Trigger key={tab.id} value={tab.id} className="tab" onMouseDown={focusWithoutRing}>
            {tab.label}
          </Radix.Trigger>
        ))}
      </Radix.List>
      <Radix.Content value={value}>{children}</Radix.Content>
    </Radix.Root>
  );
}

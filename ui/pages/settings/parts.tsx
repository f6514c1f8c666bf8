import type { ReactNode } from 'react';
import { type CenterSettings, SETTINGS_DEFAULTS } from '../../../common/centre-settings.ts';
import { Ltr, NumberInput } from '../../shell/kit/index.ts';
import type { SettingsDraft } from './draft.ts';
import './settings.css';

interface SectionProps {
  title?: string;
  help?: string;
  children?: ReactNode;
}

/** One topic of a card, under a thin rule. */
export const Section = ({ title, help, children }: SectionProps) => (
  <div className="form settings-section">
    {title && (
      <div>
        <h3 className="font-semibold">{title}</h3>
        {help && <p className="hint">{help}</p>}
      </div>
    )}
    {children}
  </div>
);

/** What belongs together inside a section. */
export const Frame = ({ children }: { children: ReactNode }) => (
  <div className="form rounded-lg border border-line p-4">{children}</div>
);

interface NumberSettingProps {
  draft: SettingsDraft;
  name: { [K in keyof CenterSettings]: CenterSettings[K] extends number ? K : never }[keyof CenterSettings];
  /** Shown as a guide. What is typed is stored all the same: the setting's readers have their own fallbacks. */
  range?: string;
  disabled?: boolean;
}

export const NumberSetting = ({ draft, name, range, disabled }: NumberSettingProps) => (
  <NumberInput
    value={draft.values[name] ?? SETTINGS_DEFAULTS[name]}
    onChange={number => draft.set({ [name]: number ?? 0 })}
    disabled={disabled}
    affix={
      range && (
        <span className="affix whitespace-nowrap">
          <Ltr>{range}</Ltr>
        </span>
      )
    }
  />
);

import { type CenterSettings, SETTINGS_DEFAULTS } from '../../../common/centre-settings.ts';
import { Ltr, NumberInput, type NumberInputProps } from '../../shell/kit/index.ts';
import type { SettingsDraft } from './draft.ts';

interface NumberSettingProps extends Pick<NumberInputProps, 'unit' | 'disabled'> {
  draft: SettingsDraft;
  name: { [K in keyof CenterSettings]: CenterSettings[K] extends number ? K : never }[keyof CenterSettings];
  /** Shown as a hint, but not enforced: the code that reads a setting has its own fallback. */
  range?: string;
}

export const NumberSetting = ({ draft, name, range, ...rest }: NumberSettingProps) => (
  <NumberInput
    {...draft.bind(name)}
    value={draft.values[name] ?? SETTINGS_DEFAULTS[name]}
    min={0}
    held
    empty={0}
    onChange={number => draft.set({ [name]: number })}
    {...rest}
    affix={
      range && (
        <span className="affix whitespace-nowrap">
          <Ltr>{range}</Ltr>
        </span>
      )
    }
  />
);

import { Trash2 } from 'lucide-react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { fieldsOver } from '../../shell/data/form.ts';
import {
  Checkbox,
  type Controls,
  cx,
  IconButton,
  Input,
  NumberInput,
  once,
  Select,
} from '../../shell/kit/index.ts';
import { changeTier } from './editing.ts';
import { GRADE_LADDER_COLORS, type GradeTier, tierBadgeClass } from './ladder.ts';

export const TIER_COLUMNS = ['min', 'max', 'label_ar', 'label_en', 'color', 'passed', 'honor'] as const;

interface TierRowProps {
  tier: GradeTier;
  controls: Controls;
  /** Focuses the name. */
  isNew: boolean;
  onChange: (tier: GradeTier) => void;
  /** Missing for the only tier. */
  onRemove?: () => void;
}

export function TierRow({ tier, controls, isNew, onChange, onRemove }: TierRowProps) {
  const { t } = useLanguage();
  const { bind, bindChecked, set } = fieldsOver(tier, changes => onChange(changeTier(tier, changes)), {
    controls,
  });
  const named = (column: (typeof TIER_COLUMNS)[number]) => ({
    'aria-label': t(`settings.grade_ladder.col.${column}`),
  });
  const colors = GRADE_LADDER_COLORS.map(color => ({
    value: color,
    label: (
      <span className="flex items-center gap-2">
        <span className={cx('grade-swatch', tierBadgeClass({ ...tier, color }))} />
        {t(`settings.grade_ladder.colors.${color}`)}
      </span>
    ),
  }));

  return (
    <tr className="*:py-1.5">
      {(['min', 'max'] as const).map(bound => (
        <td key={bound} className="tight">
          <NumberInput
            {...named(bound)}
            className="w-20"
            unit="percent"
            held
            empty={0}
            min={0}
            max={100}
            {...bind(bound)}
            onChange={value => set({ [bound]: value ?? 0 })}
          />
        </td>
      ))}
      <td className="min-w-48">
        <Input {...named('label_ar')} {...bind('label_ar')} dir="rtl" autoFocus={isNew} />
      </td>
      <td className="min-w-48">
        <Input {...named('label_en')} {...bind('label_en')} dir="ltr" />
      </td>
      <td className="tight">
        <Select {...named('color')} {...bind('color')} className="w-40" options={colors} />
      </td>
      <td className="tight">
        <Checkbox {...named('passed')} {...bindChecked('passed')} />
      </td>
      <td className="tight">
        <Checkbox {...named('honor')} checked={!!tier.honor} onChange={honor => set({ honor })} />
      </td>
      <td className="tight">
        <IconButton
          icon={Trash2}
          size="sm"
          label={t('settings.grade_ladder.remove_row')}
          disabled={!onRemove}
          onClick={onRemove && once(onRemove)}
        />
      </td>
    </tr>
  );
}

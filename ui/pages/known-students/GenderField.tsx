import type { Gender } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Field, Select, type SelectProps } from '../../shell/kit/index.ts';

interface GenderFieldProps extends Pick<SelectProps<Gender | ''>, 'ref' | 'value' | 'onChange'> {
  /** It can be left open again. */
  optional?: boolean;
}

/** Other programs store other words too. Those show as an empty field, and stay unless one is chosen. */
export function GenderField({ optional, ...bound }: GenderFieldProps) {
  const { t } = useLanguage();
  const placeholder = t('groups.add_student.select_gender');
  return (
    <Field label={t('groups.add_student.gender_label')}>
      <Select
        {...bound}
        placeholder={placeholder}
        options={[
          ...(optional ? [{ value: '', label: placeholder }] : []),
          { value: 'male', label: t('groups.add_student.gender_male') },
          { value: 'female', label: t('groups.add_student.gender_female') },
        ]}
      />
    </Field>
  );
}

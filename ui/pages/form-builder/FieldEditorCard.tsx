import { Plus, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { now } from '../../../common/clock.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { fieldsOver } from '../../shell/data/form.ts';
import {
  Banner,
  Button,
  Field,
  IconButton,
  Input,
  once,
  ReorderHandle,
  Select,
  Switch,
} from '../../shell/kit/index.ts';
import {
  DEFAULT_FORM_CONFIG,
  type FormField,
  type FormFieldOption,
  isChoice,
  labelOf,
} from '../public-booking/index.ts';
import { withType } from './draft.ts';

const TYPES = [
  ['text', 'type_text'],
  ['email', 'type_email'],
  ['phone', 'type_phone'],
  ['select', 'type_select'],
  ['multiSelect', 'type_multi_select'],
  ['textarea', 'type_textarea'],
] as const;
const SOURCES = ['custom', 'grades', 'subjects'] as const;

interface FieldEditorCardProps {
  field: FormField;
  /** For a field that was just added. */
  autoFocus: boolean;
  hasNoGrades: boolean;
  onChange: (field: FormField) => void;
  onDelete: () => void;
}

export function FieldEditorCard({ field, autoFocus, hasNoGrades, onChange, onDelete }: FieldEditorCardProps) {
  const t = useVerticalT();
  const { language } = useLanguage();
  const { bind, bindChecked, set } = fieldsOver(field, changes => onChange({ ...field, ...changes }));
  const source = field.source ?? 'custom';
  const origin = DEFAULT_FORM_CONFIG.fields.find(({ id }) => id === field.id);
  const isRenamed = origin && (origin.label !== field.label || origin.labelAr !== field.labelAr);

  return (
    <div className="flex items-start gap-2 rounded-lg border border-line p-3">
      <ReorderHandle />
      <div className="@container flex min-w-0 flex-1 flex-col gap-3">
        <div className="grid @3xl:grid-cols-[1fr_1fr_1fr_auto] @sm:grid-cols-2 items-end gap-3">
          <Field label={t('form_builder.label_en')}>
            <Input {...bind('label')} dir="auto" {...focusIfNew(autoFocus)} />
          </Field>
          <Field label={t('form_builder.label_ar')}>
            <Input {...bind('labelAr')} dir="rtl" />
          </Field>
          <Field label={t('form_builder.field_type')}>
            <Select
              value={field.type}
              onChange={type => onChange(withType(field, type, t('form_builder.default_option_label')))}
              options={TYPES.map(([value, key]) => ({ value, label: t(`form_builder.${key}`) }))}
            />
          </Field>
          <div className="pb-2">
            <Switch {...bindChecked('required')} label={t('form_builder.required')} />
          </div>
        </div>
        {isRenamed && (
          <p className="hint">{t('form_builder.stored_as', { label: labelOf(origin, language) })}</p>
        )}
        {isChoice(field) && (
          <div className="flex flex-col gap-3 border-line border-t pt-3">
            <Field
              label={t('form_builder.data_source')}
              hint={source !== 'custom' && t(`form_builder.source_hint_${source}`)}
            >
              <Select
                className="max-w-72"
                value={source}
                onChange={chosen => set({ source: chosen })}
                options={SOURCES.map(value => ({ value, label: t(`form_builder.source_${value}`) }))}
              />
            </Field>
            {source === 'custom' && (
              <OptionsEditor options={field.options ?? []} onChange={options => set({ options })} />
            )}
            {source === 'grades' && hasNoGrades && (
              <Banner tone="warning">{t('form_builder.no_grades_warning')}</Banner>
            )}
          </div>
        )}
      </div>
      <IconButton
        icon={Trash2}
        label={t('common.delete')}
        size="sm"
        variant="danger-quiet"
        onClick={once(onDelete)}
      />
    </div>
  );
}

/** Focuses a new field and selects its sample text, so that typing replaces it. */
const focusIfNew = (isNew: boolean) => ({ autoFocus: isNew, ref: isNew ? selectText : undefined });
const selectText = (field: HTMLInputElement | null) => field?.select();

function OptionsEditor({
  options,
  onChange,
}: {
  options: FormFieldOption[];
  onChange: (options: FormFieldOption[]) => void;
}) {
  const t = useVerticalT();
  const [added, setAdded] = useState<number>();
  function add() {
    onChange([...options, { label: t('form_builder.default_new_option_label'), value: `opt_${+now()}` }]);
    setAdded(options.length);
  }
  const named = (name: string) => ({ placeholder: name, 'aria-label': name });

  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center justify-between">
        <span className="label">{t('form_builder.options')}</span>
        <Button size="sm" variant="ghost" icon={Plus} onClick={once(add)}>
          {t('form_builder.add_option')}
        </Button>
      </div>
      {options.length === 0 && <Banner tone="warning">{t('form_builder.at_least_one_option')}</Banner>}
      {options.map((option, index) => {
        const { bind } = fieldsOver({ labelAr: '', ...option }, changes =>
          onChange(options.with(index, { ...option, ...changes })),
        );
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: every value of an option can be edited
          <div key={index} className="flex items-center gap-2">
            <Input
              {...bind('label')}
              {...named(t('form_builder.option_label_placeholder'))}
              {...focusIfNew(index === added)}
              dir="auto"
            />
            <Input {...bind('labelAr')} dir="rtl" {...named(t('form_builder.option_label_ar_placeholder'))} />
            <Input {...bind('value')} code {...named(t('form_builder.option_value_placeholder'))} />
            <IconButton
              icon={Trash2}
              label={t('common.remove')}
              size="sm"
              className="flex-none"
              disabled={options.length <= 1}
              onClick={once(() => onChange(options.toSpliced(index, 1)))}
            />
          </div>
        );
      })}
    </div>
  );
}

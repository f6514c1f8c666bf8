import { useVerticalT } from '../../shell/contexts/language.tsx';
import { Banner, Button, once } from '../../shell/kit/index.ts';
import { DEFAULT_FORM_CONFIG, type FormField } from '../public-booking/index.ts';

const ESSENTIAL = { field_name: 'without_name', field_parent: 'without_parent' } as const;

interface MissingEssentialsProps {
  fields: FormField[];
  onChange: (fields: FormField[]) => void;
}

/** Warns if the student's name or the parent's phone isn't required. */
export function MissingEssentials({ fields, onChange }: MissingEssentialsProps) {
  const t = useVerticalT();
  const missing = DEFAULT_FORM_CONFIG.fields.filter(
    ({ id }) => id in ESSENTIAL && !fields.some(field => field.id === id && field.required),
  );

  function require(essential: FormField) {
    const isAsked = fields.some(({ id }) => id === essential.id);
    const required = fields.map(field => (field.id === essential.id ? { ...field, required: true } : field));
    onChange(isAsked ? required : [essential, ...fields]);
  }

  return (
    missing.length > 0 && (
      <div className="mb-3 grid gap-2">
        {missing.map(field => (
          <Banner
            key={field.id}
            tone="warning"
            action={
              <Button size="sm" onClick={once(() => require(field))}>
                {t('form_builder.make_required')}
              </Button>
            }
          >
            {t(`form_builder.${ESSENTIAL[field.id as keyof typeof ESSENTIAL]}`)}
          </Banner>
        ))}
      </div>
    )
  );
}

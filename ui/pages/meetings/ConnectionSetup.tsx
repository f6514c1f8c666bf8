import { Plug } from 'lucide-react';
import type { ReactNode } from 'react';
import type { PlainKey } from '../../../common/texts.ts';
import { webhookUrl } from '../../../common/webhooks.ts';
import type { MeetingProvider } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { addresses } from '../../shell/data/addresses.ts';
import { Button, CopyButton, Field, Form, Input } from '../../shell/kit/index.ts';

interface ConnectionSetupProps {
  provider: MeetingProvider;
  tenantId?: string;
  steps: PlainKey[];
  form: { busy: boolean; submit: () => void };
  /** The provider's fields. */
  children: ReactNode;
}

export function ConnectionSetup({ provider, tenantId, steps, form, children }: ConnectionSetupProps) {
  const { t } = useLanguage();
  const webhook = tenantId && webhookUrl(addresses.CONTROL_SERVICE_URL, provider, tenantId);
  return (
    <Form onSubmit={form.submit}>
      <div className="rounded-lg border border-line p-4">
        <h3 className="font-semibold">{t(`settings.integrations.${provider}.setup_steps_title`)}</h3>
        <ol className="muted mt-2 list-decimal space-y-1 ps-5">
          {steps.map(step => (
            <li key={step}>{t(step)}</li>
          ))}
        </ol>
      </div>
      {webhook && (
        <Field
          label={t(`settings.integrations.${provider}.webhook_url_label`)}
          hint={t(`settings.integrations.${provider}.webhook_url_help`)}
        >
          <div className="flex items-center gap-2">
            <Input code readOnly value={webhook} onChange={() => {}} title={webhook} />
            <CopyButton value={webhook} silent className="flex-none" />
          </div>
        </Field>
      )}
      <fieldset className="form min-w-0" disabled={form.busy}>
        {children}
      </fieldset>
      <div>
        <Button type="submit" variant="primary" icon={Plug} busy={form.busy}>
          {t(`settings.integrations.${provider}.connect`)}
        </Button>
      </div>
    </Form>
  );
}

/** Pasted credentials often have a blank or a line break at the end. */
export const trimAll = <V extends Record<string, string>>(values: V) =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, value.trim()])) as V;

import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { refuse } from '../../shell/data/operations.ts';
import { formatSystemDateTime } from '../../shell/display/instants.ts';
import { Button, Card, Details, Field, FieldRow, Form, Input, StatusBadge } from '../../shell/kit/index.ts';
import { roleName } from '../users/index.ts';

export interface Account {
  email: string;
  name: string | null;
  role: string;
  isActive: boolean;
  createdAt: Date | string;
}

export function AccountCard({ account, onSaved }: { account: Account; onSaved: (account: Account) => void }) {
  const { t } = useLanguage();
  const form = useForm({
    initial: { name: account.name ?? '' },
    rules: ({ name }) => ({ name: !name.trim() && 'profile.validation.name_required' }),
    save: async ({ name }) =>
      (await api.auth.updateProfile({ name: name.trim() })) ?? refuse('profile.toast.update_failed'),
    done: 'profile.toast.updated',
    failed: 'profile.toast.update_failed',
    after: saved => onSaved(saved),
  });
  const unchanged = form.values.name.trim() === account.name || form.values.name === (account.name ?? '');

  const status = (
    <StatusBadge variant={account.isActive ? 'success' : 'neutral'}>
      {t(account.isActive ? 'profile.status_active' : 'profile.status_disabled')}
    </StatusBadge>
  );
  return (
    <Card className="max-w-2xl" title={t('profile.title')} description={t('profile.description')}>
      <Form onSubmit={form.submit}>
        <FieldRow>
          <Field label={t('profile.email_label')}>
            <ReadOnlyInput type="email" value={account.email} />
          </Field>
          <Field label={t('profile.role_label')}>
            <ReadOnlyInput value={roleName(account.role, t)} />
          </Field>
        </FieldRow>
        <Field label={t('profile.display_name_label')}>
          <div className="flex gap-2">
            <Input
              {...form.bind('name')}
              className="flex-1"
              placeholder={t('profile.display_name_placeholder')}
            />
            <Button type="submit" variant="primary" busy={form.busy} disabled={unchanged}>
              {t(form.busy ? 'profile.saving' : 'profile.save_btn')}
            </Button>
          </div>
        </Field>
        <Details
          facts={[
            [t('profile.status_label'), status],
            [t('profile.created_label'), formatSystemDateTime(account.createdAt)],
          ]}
        />
      </Form>
    </Card>
  );
}

/** Read-only instead of disabled, so that the text can be selected and copied. */
const ReadOnlyInput = (props: { value: string; type?: string }) => (
  <Input {...props} className="border-line bg-surface-2" onChange={() => {}} readOnly />
);

import { NOTES_LENGTH } from '../../../../common/memberships.ts';
import { useLanguage } from '../../../shell/contexts/language.tsx';
import { api } from '../../../shell/data/api.ts';
import { useForm } from '../../../shell/data/form.ts';
import { Field, FormDialog, Input } from '../../../shell/kit/index.ts';

interface CancelMembershipDialogProps {
  studentId: string;
  onSaved: () => void;
  onClose: () => void;
}

export function CancelMembershipDialog({ studentId, onSaved, onClose }: CancelMembershipDialogProps) {
  const { t } = useLanguage();
  const form = useForm({
    initial: { reason: '' },
    guarded: false,
    keptAs: `end of ${studentId}`,
    save: ({ reason }) => api.memberships.cancelMembership({ studentId, reason: reason.trim() }),
    done: ({ hadActive }) =>
      hadActive ? 'memberships.cancel.success' : { key: 'memberships.cancel.no_active', tone: 'info' },
    failed: 'memberships.errors.save_failed',
    close: onClose,
    after: onSaved,
  });
  return (
    <FormDialog
      form={form}
      title={t('memberships.cancel.dialog_title')}
      description={t('memberships.cancel.dialog_description')}
      submitLabel={t('memberships.cancel.confirm')}
      cancelLabel={t('common.back')}
      dangerous
    >
      <Field label={t('memberships.cancel.reason_label')}>
        <Input
          {...form.bind('reason')}
          maxLength={NOTES_LENGTH}
          placeholder={t('memberships.cancel.reason_placeholder')}
        />
      </Field>
    </FormDialog>
  );
}

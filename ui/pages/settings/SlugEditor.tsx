import { Check } from 'lucide-react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { isolated } from '../../shell/display/format.ts';
import { bookingPageUrl } from '../../shell/display/links.ts';
import { Banner, Button, Field, Form, Input, useConfirm } from '../../shell/kit/index.ts';

const SLUG_ERROR_KEYS = {
  SLUG_REQUIRED: 'public_link.err_required',
  SLUG_TOO_SHORT: 'public_link.err_too_short',
  SLUG_TOO_LONG: 'public_link.err_too_long',
  SLUG_INVALID_CHARS: 'public_link.err_invalid_chars',
  SLUG_DOUBLE_HYPHEN: 'public_link.err_double_hyphen',
  SLUG_RESERVED: 'public_link.err_reserved',
  SLUG_TAKEN: 'public_link.err_taken',
  FORBIDDEN: 'public_link.err_forbidden',
} as const;

/** `useForm` keeps a half-typed link under this name when the tab is left. */
export const SLUG_DRAFT = 'slug';

interface SlugEditorProps {
  slug: string;
  onSaved: (slug: string) => void;
  onClose: () => void;
}

/** Sends the slug as typed: only the host checks it. */
export function SlugEditor({ slug, onSaved, onClose }: SlugEditorProps) {
  const { t } = useLanguage();
  const confirm = useConfirm();
  /** Asks first, because the old link stops working. */
  const confirmChange = (entry: string) =>
    !slug ||
    entry.trim().toLowerCase() === slug ||
    confirm({
      title: t('public_link.change_title'),
      body: t('public_link.change_body', { link: isolated(bookingPageUrl(slug)) }),
      confirmText: t('public_link.change_confirm'),
      dangerous: true,
    });
  const form = useForm({
    keptAs: SLUG_DRAFT,
    initial: { entry: slug },
    save: async ({ entry }) => (await confirmChange(entry)) && api.tenants.updateSlug(entry),
    done: ({ unchanged }) =>
      unchanged ? { key: 'public_link.unchanged', tone: 'info' } : 'public_link.updated',
    failed: 'public_link.err_failed',
    codes: SLUG_ERROR_KEYS,
    inline: true,
    close: onClose,
    after: saved => onSaved(saved.slug),
  });

  return (
    <Form onSubmit={form.submit}>
      <Field label={t('public_link.slug_label')} hint={t('public_link.constraints')}>
        <Input
          {...form.bind('entry')}
          code
          autoFocus
          placeholder={t('public_link.slug_placeholder')}
          readOnly={form.busy}
        />
      </Field>
      {form.error && <Banner tone="danger">{form.error}</Banner>}
      <div className="flex gap-2">
        <Button
          disabled={form.busy}
          onClick={() => {
            form.restart();
            onClose();
          }}
        >
          {t('common.cancel')}
        </Button>
        <Button
          type="submit"
          variant="primary"
          icon={Check}
          busy={form.busy}
          disabled={!form.values.entry.trim()}
        >
          {t(form.busy ? 'public_link.saving' : 'common.save')}
        </Button>
      </div>
    </Form>
  );
}

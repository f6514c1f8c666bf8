import { Code, Globe, Link, type LucideIcon, Pen } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { useDrafts } from '../../shell/data/drafts.tsx';
import { useOperation } from '../../shell/data/operations.ts';
import { bookingPageUrl } from '../../shell/display/links.ts';
import { Banner, Card, CopyButton, Field, IconButton, Input, Textarea } from '../../shell/kit/index.ts';
import { NoCodesYet } from '../booking-codes/index.ts';
import { Frame, Section } from './Section.tsx';
import { SLUG_DRAFT, SlugEditor } from './SlugEditor.tsx';

const EMBED_HEIGHT = 900;

const embedSnippet = (link: string) =>
  `<iframe src="${link}" width="100%" height="${EMBED_HEIGHT}" style="border:0;border-radius:12px" allow="clipboard-write"></iframe>`;

export function PublicLinksCard() {
  const { t } = useLanguage();
  const { isAdmin } = useAuthz();
  return (
    <Card
      icon={Link}
      title={t('settings.subscription_details.links.title')}
      description={t('settings.subscription_details.links.description')}
    >
      <PublicLinkSection canEdit={isAdmin} />
    </Card>
  );
}

function PublicLinkSection({ canEdit }: { canEdit: boolean }) {
  const { t } = useLanguage();
  const tenant = useOperation(loadTenant, []);
  const drafts = useDrafts();
  const [editing, setEditing] = useState(() => Boolean(drafts.keptAs(SLUG_DRAFT)));

  if (tenant.loading) return <p className="muted">{t('public_link.loading')}</p>;
  if (!tenant.data) return null;
  const { slug } = tenant.data;
  const link = slug && bookingPageUrl(slug);

  return (
    <>
      <Section title={t('public_link.title')} help={t('public_link.help')}>
        {editing ? (
          <SlugEditor
            slug={slug}
            onSaved={saved => tenant.setData(last => last && { ...last, slug: saved })}
            onClose={() => setEditing(false)}
          />
        ) : (
          <Field label={t('public_link.slug_label')}>
            <Input
              code
              readOnly
              icon={Globe}
              value={slug}
              onChange={() => {}}
              affix={
                canEdit && (
                  <IconButton
                    icon={Pen}
                    label={t('common.edit')}
                    size="sm"
                    className="-me-2 flex-none"
                    onClick={() => setEditing(true)}
                  />
                )
              }
            />
          </Field>
        )}
      </Section>
      <Section title={t('public_link.embed_section')}>
        {link && <NoCodesYet />}
        <EmbedOptionCard
          icon={Link}
          title={t('public_link.embed_direct_title')}
          description={t('public_link.embed_direct_help')}
        >
          <CopyableField value={link} label={t('public_link.embed_direct_title')} />
        </EmbedOptionCard>
        <EmbedOptionCard
          icon={Code}
          title={t('public_link.embed_iframe_title')}
          description={t('public_link.embed_iframe_help')}
        >
          <CopyableField
            value={link && embedSnippet(link)}
            label={t('public_link.embed_iframe_title')}
            multiline
          />
        </EmbedOptionCard>
        {link && <Banner tone="info">{t('public_link.hosted_notice')}</Banner>}
      </Section>
    </>
  );
}

const loadTenant = () =>
  api.tenants.getCurrent().catch(error => {
    console.error('[PublicLinkSection] load failed', error);
    return null;
  });

interface EmbedOptionProps {
  icon: LucideIcon;
  title: string;
  description: string;
  children: ReactNode;
}

const EmbedOptionCard = ({ icon: Icon, title, description, children }: EmbedOptionProps) => (
  <Frame>
    <div>
      <h4 className="flex items-center gap-2 font-medium">
        <Icon />
        <span className="lines">{title}</span>
      </h4>
      <p className="hint">{description}</p>
    </div>
    {children}
  </Frame>
);

function CopyableField({ value, label, multiline }: { value: string; label: string; multiline?: boolean }) {
  const shown = { value, onChange: () => {}, readOnly: true, 'aria-label': label };
  return (
    <div className="flex items-start gap-2">
      {multiline ? (
        <Textarea {...shown} dir="ltr" rows={3} className="code resize-none text-left" />
      ) : (
        <Input {...shown} code title={value} />
      )}
      <CopyButton value={value} silent className="mt-0.5 flex-none" />
    </div>
  );
}

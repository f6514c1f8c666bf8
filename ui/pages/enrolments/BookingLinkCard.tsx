import { Link } from 'lucide-react';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { bookingPageUrl } from '../../shell/display/links.ts';
import { CopyButton } from '../../shell/kit/index.ts';
import { loadCodeState, NoCodesYet } from '../booking-codes/index.ts';

export async function loadBookingLink() {
  const [tenant, codes] = await Promise.all([api.tenants.getCurrent(), loadCodeState()]);
  return { slug: tenant?.slug, codes };
}

export function BookingLinkCard({ slug, codes }: Awaited<ReturnType<typeof loadBookingLink>>) {
  const t = useVerticalT();
  if (!slug) return null;
  const url = bookingPageUrl(slug);
  return (
    <>
      <section className="card flex min-w-0 items-center gap-3 py-2 ps-4 pe-2">
        <Link className="faint" />
        <span className="muted flex-none text-sm">{t('public_link.url_label')}</span>
        <span className="code truncate" dir="ltr" title={url}>
          {url}
        </span>
        <CopyButton value={url} silent className="ms-auto flex-none" />
      </section>
      <NoCodesYet known={codes} />
    </>
  );
}

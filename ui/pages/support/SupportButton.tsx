import { LifeBuoy } from 'lucide-react';
import { useNavigate } from 'react-router-dom';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { CountBadge } from '../../shell/kit/index.ts';

const POLL_MS = 10 * 60_000;

export function SupportButton() {
  const { t } = useLanguage();
  const navigate = useNavigate();
  const tickets = useOperation(() => (document.hidden ? undefined : api.support.getUnreadCount()), [], {
    silent: true,
    pollMs: POLL_MS,
    pollInFocus: true,
  });
  return (
    <button
      type="button"
      className="header-btn"
      title={t('header.support')}
      onClick={() => navigate('/support')}
    >
      <LifeBuoy />
      <span className="label-2">{t('header.support')}</span>
      <CountBadge count={tickets.data?.unread} most={9} />
    </button>
  );
}

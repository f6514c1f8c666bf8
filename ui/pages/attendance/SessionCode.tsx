import type { SessionWithGroup } from '../../../host/handlers/attendance.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { Banner, CopyButton, cx, Ltr } from '../../shell/kit/index.ts';
import { useSessionCode } from './useSessionCode.ts';

export function SessionCode({ session }: { session: SessionWithGroup }) {
  const t = useVerticalT();
  const { code, secondsLeft, stale } = useSessionCode(session);
  return (
    <div className="grid grid-cols-1 gap-2">
      {stale && (
        <Banner tone="danger">
          <p className="font-medium">{t('attendance.live.code_stale_title')}</p>
          {t('attendance.live.code_stale_help')}
        </Banner>
      )}
      <div className={cx('grid grid-cols-1 gap-2', stale && 'opacity-50')}>
        <CodePanel
          label={t('attendance.live.qr_token')}
          help={t('attendance.live.qr_help')}
          code={session.method === 'code' ? null : code}
        />
        <CodePanel
          label={t('attendance.live.numeric_code')}
          code={session.method === 'qr' ? null : code}
          large
        />
      </div>
      <p className="flex justify-between text-ink-2 text-sm">
        {t('attendance.live.token_refresh')}
        {stale ? (
          <span className="text-danger-ink">{t('attendance.live.code_expired')}</span>
        ) : (
          <Ltr>{secondsLeft === null ? '—' : `${secondsLeft}s`}</Ltr>
        )}
      </p>
    </div>
  );
}

interface CodePanelProps {
  label: string;
  help?: string;
  code?: string | null;
  large?: boolean;
}

const CodePanel = ({ label, help, code, large }: CodePanelProps) => (
  <figure className="well">
    <figcaption className="text-ink-2 text-xs">
      {label} {help}
    </figcaption>
    <div className="flex min-h-8 items-center justify-between gap-2">
      <bdi dir="ltr" className={cx('code wrap-anywhere', large && 'font-semibold text-3xl')}>
        {code || '—'}
      </bdi>
      {code && <CopyButton value={code} variant="ghost" iconOnly silent />}
    </div>
  </figure>
);

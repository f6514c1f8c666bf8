import type { ReactNode } from 'react';
import type { BookingSummary } from '../../../host/lib/booking/cancellation.ts';
import { useCancelTexts } from './texts.ts';

export function BookingSummaryCard({ summary }: { summary: BookingSummary }) {
  const texts = useCancelTexts();
  return (
    <dl className="well flex flex-col gap-2">
      <SummaryRow label={texts.student}>{summary.studentName}</SummaryRow>
      {summary.subject && <SummaryRow label={texts.subject}>{summary.subject}</SummaryRow>}
      {summary.group && <SummaryRow label={texts.group}>{summary.group}</SummaryRow>}
      <SummaryRow label={texts.parentPhone}>
        <bdi dir="ltr" className="code">
          {summary.parentPhoneMasked || '—'}
        </bdi>
      </SummaryRow>
      <SummaryRow label={texts.status}>{texts[`status_${summary.status}`]}</SummaryRow>
    </dl>
  );
}

const SummaryRow = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="flex items-baseline justify-between gap-4">
    <dt className="muted flex-none text-sm">{label}</dt>
    <dd className="lines font-medium" dir="auto">
      {children}
    </dd>
  </div>
);

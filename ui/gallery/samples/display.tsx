/*
 * Renders the read-only side of the kit: status badges, figure cards, fill bars, avatars, and the
 * empty, loading, error and print pieces. Everything is fed with literals, so no data is loaded
 * and no state is kept between renders. Text passes through say as an Arabic and English pair,
 * apart from raw values such as accent names, percentages and reference codes. Each component
 * stands alone and can be placed without the others.
 */
import { CircleCheck, CircleX, Clock, GraduationCap, Info, Plus, Printer, UsersRound } from 'lucide-react';
import {
  Avatar,
  Banner,
  Button,
  Card,
  ChartTooltip,
  EmptyState,
  ErrorState,
  FigureCard,
  FigureGrid,
  FillBar,
  LoadingState,
  Ltr,
  Paper,
  Skeleton,
  StatusBadge,
} from '../../shell/kit/index.ts';

import { useSay } from './say.ts';

export function Badges() {
  const say = useSay();
  // The first four badges pair a variant with an icon, and the fifth omits both to show the
  // default look. The accent list needs as const, because plain strings would not be accepted as
  // variant values. Each accent also serves as key and visible text, untranslated, so the badge
  // shows the exact name to pass in code.
  return (
    <Card title={say('الشارات', 'Badges')}>
      <div className="actions">
        <StatusBadge variant="success" icon={CircleCheck}>
          {say('نشط', 'Active')}
        </StatusBadge>
        <StatusBadge variant="warning" icon={Clock}>
          {say('قيد المراجعة', 'Pending')}
        </StatusBadge>
        <StatusBadge variant="destructive" icon={CircleX}>
          {say('ملغي', 'Cancelled')}
        </StatusBadge>
        <StatusBadge variant="info" icon={Info}>
          {say('متأجل', 'Rescheduled')}
        </StatusBadge>
        <StatusBadge>{say('غير نشط', 'Inactive')}</StatusBadge>
        {(['lavender', 'mint', 'peach', 'sky', 'lime', 'rose'] as const).map(accent => (
          <StatusBadge key={accent} variant={accent}>
            {accent}
          </StatusBadge>
        ))}
      </div>
    </Card>
  );
}

export function Figures() {
  const say = useSay();
  // Kept in one constant because both fill bars below carry the same label.
  const seats = say('المقاعد', 'Seats');
  // The figures agree with each other: 348 students against 290 before is 58 more, and 58 / 290
  // gives the 20% in the badge. FigureCard is shown with a bare number and with a ready-made
  // string that includes its currency. The bars cover both sides of the limit: 9 of 25 is 36%
  // full, while 31 of 30 goes past max, so the bar has to cope with a value above its range.
  return (
    <div className="grid gap-4">
      <FigureGrid>
        <FigureCard
          icon={GraduationCap}
          tone="lavender"
          label={say('إجمالي الطلاب', 'Total students')}
          value={348}
          badge={<StatusBadge variant="success">20%</StatusBadge>}
          hint={say('290 في الترم السابق', '290 previous semester')}
        />
        <FigureCard
          icon={UsersRound}
          label={say('الإيراد', 'Revenue')}
          value={say('41,720 جنيه', '41,720 EGP')}
        />
      </FigureGrid>
      <Card>
        <div className="form">
          <div className="actions items-center">
            <Avatar name={say('هالة', 'Hala')} tone="lavender" size="lg" src="data:image/png;base64," />
            <Avatar name={say('شريف', 'Sherif')} tone="peach" />
            <Avatar name={say('نورهان', 'Nourhan')} size="sm" square />
          </div>
          <FillBar label={seats} value={9} max={25} tone="mint" />
          <FillBar label={seats} value={31} max={30} tone="danger" size="md" />
        </div>
      </Card>
    </div>
  );
}

export function States() {
  const say = useSay();
  // A fragment returns four sibling cards, so the parent's layout places each one separately.
  // ChartTooltip gets active, label and payload by hand, which lets it appear without a chart or a
  // hovering pointer. Ltr keeps the Latin reference code in reading order inside Arabic text. The
  // print button passes the browser's global print function, so clicking it opens the print dialog
  // for the page; the retry handler does nothing.
  return (
    <>
      <Card>
        <EmptyState
          icon={GraduationCap}
          title={say('لسه مفيش طلاب', 'No students yet')}
          description={say('ضيف أول طالب عشان تبدأ', 'Add the first student to begin')}
          action={
            <Button variant="primary" icon={Plus}>
              {say('إضافة طالب', 'Add student')}
            </Button>
          }
        />
      </Card>
      <Card>
        <LoadingState />
      </Card>
      <Card title={say('الحالات', 'States')}>
        <div className="grid gap-2.5">
          <ErrorState message={say('فشل تحميل الطلاب', 'Failed to load students')} onRetry={() => {}} />
          <Banner tone="warning">{say('المجموعة كاملة العدد', 'Group is full')}</Banner>
          <Banner tone="info">{say('سيب الحقول فاضية', 'Leave the fields blank')}</Banner>
          <Skeleton width="60%" height={12} />
          <Skeleton width="85%" height={12} />
        </div>
      </Card>
      <Card title={say('الرسوم والطباعة', 'Charts and print')}>
        <div className="grid justify-items-start gap-4">
          <ChartTooltip
            active
            label="Jul 26"
            payload={[{ name: say('الطلاب', 'Students'), value: 46, color: 'var(--chart-1)' }]}
          />
          <Paper>
            <dl>
              <div>
                <dt>{say('الطالب', 'Student')}</dt>
                <dd>{say('فريدة نبيل حنا', 'Farida Nabil Hanna')}</dd>
              </div>
              <div>
                <dt>{say('المرجع', 'Reference')}</dt>
                <dd>
                  <Ltr>IP-7730418</Ltr>
                </dd>
              </div>
              <div className="total">
                <dt>{say('الإجمالي المدفوع', 'Total paid')}</dt>
                <dd>{say('900 جنيه', '900 EGP')}</dd>
              </div>
            </dl>
          </Paper>
          <Button icon={Printer} onClick={print}>
            {say('طباعة', 'Print')}
          </Button>
        </div>
      </Card>
    </>
  );
}

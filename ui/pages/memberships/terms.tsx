import { now } from '../../../common/clock.ts';
import { addDays, DAY_MS, endOfDay, today } from '../../../common/day.ts';
import { isOverdue } from '../../../common/memberships.ts';
import type { MembershipTier, StudentMembership } from '../../../db/schema/index.ts';
import { type Translate, useLanguage } from '../../shell/contexts/language.tsx';
import { formatDate } from '../../shell/display/instants.ts';
import { cx, StatusBadge } from '../../shell/kit/index.ts';

const EXPIRY_WARNING_MS = 14 * DAY_MS;

/** Leaves out what is empty. */
export const dotted = (...facts: (string | false | null | undefined)[]) => facts.filter(Boolean).join(' · ');

export const priceSummary = ({ entryMode, priceEgp, durationDays }: MembershipTier, t: Translate) =>
  entryMode === 'paid' &&
  priceEgp !== null &&
  t('memberships.row.paid_summary', { price: priceEgp, days: durationDays || '∞' });

export function thresholdSummary(tier: MembershipTier, t: Translate) {
  const { autoMinSpendEgp: spend, autoMinAttendance: attendance } = tier;
  if (tier.entryMode !== 'auto' || !(spend || attendance)) return false;
  return dotted(
    spend !== null && t('memberships.row.auto_spend', { n: spend }),
    attendance !== null && t('memberships.row.auto_attendance', { n: attendance }),
  );
}

export function Benefits({ tier }: { tier: MembershipTier }) {
  const { t } = useLanguage();
  const {
    discountGroupsPercent: groups,
    discountProductsPercent: products,
    freeLessonsPerMonth: lessons,
  } = tier;
  const benefits = [
    groups > 0 && t('memberships.row.benefit_groups', { n: groups }),
    products > 0 && t('memberships.row.benefit_products', { n: products }),
    tier.priorityBooking && t('memberships.row.benefit_priority', { n: tier.priorityBookingExtraSeats }),
    lessons > 0 && t('memberships.row.benefit_free_lessons', { n: lessons }),
  ].filter(benefit => benefit !== false);
  if (benefits.length === 0) return null;
  return (
    <div className="flex flex-wrap gap-1.5 pt-1">
      {benefits.map(benefit => (
        <StatusBadge key={benefit} variant="lavender">
          {benefit}
        </StatusBadge>
      ))}
    </div>
  );
}

/** When a new membership ends: on the picked day, or after the days that the tier lasts. */
export const expiryFor = (tier?: MembershipTier, pickedDay = '') =>
  endOfDay(pickedDay || (tier?.durationDays ? addDays(today(), tier.durationDays) : ''));

export function MembershipSpan({ membership }: { membership: StudentMembership }) {
  const { t, language } = useLanguage();
  const { startsAt, expiresAt, entryMode } = membership;
  const end = isOverdue(membership) ? 'expired' : 'expires';
  return (
    <p className="flex flex-wrap items-center gap-x-2 text-sm text-ink-2">
      <span>
        {t('memberships.row.since', { date: formatDate(startsAt, language) })}
        {expiresAt && (
          <>
            {' · '}
            <span className={cx(+expiresAt - +now() < EXPIRY_WARNING_MS && 'font-semibold text-warning-ink')}>
              {t(`memberships.row.${end}`, { date: formatDate(expiresAt, language) })}
            </span>
          </>
        )}
      </span>
      <StatusBadge>{t(`memberships.entry.${entryMode}`)}</StatusBadge>
    </p>
  );
}

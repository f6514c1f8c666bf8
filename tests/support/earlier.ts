import { and, eq, sql } from 'drizzle-orm';
import type { PgTable } from 'drizzle-orm/pg-core';
import { addDays, DAY_MS, toDay } from '../../common/day.ts';
import { type Database, schema } from '../../db/client.ts';
import { ALPHA } from '../../local/sample/index.ts';
import type { Builders } from './builders.ts';

type Values<T extends PgTable> = Partial<T['$inferInsert']> & { tenantId?: string };

type EarlierCentre<Earlier extends Record<string, () => unknown>> = {
  [Name in keyof Earlier]: Awaited<ReturnType<Earlier[Name]>>;
};

/** Adds values to a builder. A test can still replace them. */
const left =
  <V, Row>(build: (values: V) => Promise<Row>, values: NoInfer<V>) =>
  (own?: V) =>
    build({ ...values, ...own });

/**
 * Rows as earlier versions and other programs have stored them, but no page stores them today. A test makes one with
 * `make.earlier.groupSwitchedOff({ capacity: 8 })`, or one of each with `make.earlierCentre()`.
 */
export function createEarlierRows(db: Database, make: Builders, now: () => number) {
  const { row, student, enrolment } = make;
  const lastYear = new Date(now() - 365 * DAY_MS);

  const earlier = {
    /** The group form's "غير نشط" stored no date. Neither does a booking of the last seat. */
    groupSwitchedOff: left(group, { status: 'inactive' }),
    /** The group form's "نشط" didn't remove the date on which the group was archived. */
    groupStillStamped: left(group, { archivedAt: lastYear }),
    /** The form accepted any text as a link. */
    groupWithBareLink: left(group, { deliveryMode: 'online', meetingUrl: 'meet.google.com/abc-defg-hij' }),
    /** Other programs write the days in capitals or small letters, and may leave out the end. */
    groupOnOddDays: left(group, {
      scheduleJson: {
        days: ['SUNDAY', 'weekend'] as never[],
        start_time: '16:00',
        end_time: '',
        location: '',
      },
    }),

    /** The first version and other programs' imports didn't fill these columns. */
    studentWithoutNormalizedPhones: left(student, { phoneNormalized: null, parentPhoneNormalized: null }),
    /** Another program imported a row that had only phone numbers. */
    studentWithoutName: left(student, { fullName: '' }),
    /** A cancellation stored no date. */
    enrolmentWithoutEnd: left(enrolment, { status: 'cancelled' }),
    /** Other programs write `confirmed` for `active`. */
    enrolmentConfirmed: left(enrolment, { status: 'confirmed' as 'active' }),

    /** When a group got new hours, the changes of its old lessons weren't deleted. */
    overrideOfFormerHours: left(cancellation, { originalStartTime: '09:00' }),
    /** Other programs don't always log a payment. */
    commissionPaidWithoutTrail: left(commission, { computedAmount: '450', paidAt: lastYear }),
    /** Other programs have more types. */
    bankQuestionOfUnknownType: left(bankQuestion, { questionType: 'matching' as 'essay' }),

    /** Other programs sell without checking the stock. */
    productBelowZero: left(product, { currentStock: -3 }),
    /** Other programs store only title and body. */
    notificationWithoutParams: left(notification, { i18nKey: 'notifications.events.subscription_created' }),
    /** Other programs store values of other types. */
    settingsOfOtherKinds: left(settings, {
      value: { phoneMinLength: null, phoneMaxLength: 0, eWalletNumber: null, smtpPort: '2525', currency: 7 },
    }),
  };

  /** With one student, so that the group isn't full. */
  async function group(values: Values<typeof schema.groups>) {
    const made = await make.group(values);
    await enrolment({ tenantId: made.tenantId, groupId: made.id });
    return made;
  }

  async function cancellation(values: Values<typeof schema.lessonScheduleOverrides>) {
    const { groupId = (await make.group({ tenantId: values.tenantId })).id } = values;
    const lesson = {
      originalDate: addDays(toDay(now()), 7),
      originalStartTime: '16:00',
      action: 'cancelled',
    } as const;
    return row(schema.lessonScheduleOverrides, { ...lesson, ...values, groupId });
  }

  async function commission(values: Values<typeof schema.teacherCommissionEntries>) {
    const { teacherId = (await make.teacher({ tenantId: values.tenantId })).id } = values;
    const january = { periodStart: '2025-01-01', periodEnd: '2025-01-31' };
    const pay = { commissionType: 'fixed_per_lesson', commissionValue: '150' } as const;
    return row(schema.teacherCommissionEntries, { ...january, ...pay, ...values, teacherId });
  }

  async function bankQuestion({ tenantId, ...values }: Values<typeof schema.bankQuestions>) {
    const { bankId = (await row(schema.questionBanks, { tenantId, name: 'بنك قديم' })).id } = values;
    const question = { position: 1, questionType: 'essay', questionText: 'وصّل بين العمودين' } as const;
    return row(schema.bankQuestions, { ...question, ...values, bankId });
  }

  function product(values: Values<typeof schema.products>) {
    return row(schema.products, { name: 'مذكرة قديمة', price: '50', ...values });
  }

  /** For the centre's owner. */
  async function notification({ tenantId = ALPHA, ...values }: Values<typeof schema.notifications>) {
    const ownerOf = and(eq(schema.user.tenantId, tenantId), eq(schema.user.role, 'super_admin'));
    const [owner] = await db.select().from(schema.user).where(ownerOf);
    const told = {
      type: 'booking_request',
      title: 'New enrollment',
      body: 'آدم سامح enrolled in أولى ثانوي',
    };
    return row(schema.notifications, {
      ...told,
      ...values,
      tenantId,
      userId: values.userId ?? owner?.id ?? '',
    });
  }

  /** Replaces single values of the centre's settings. */
  async function settings({ tenantId = ALPHA, value }: Values<typeof schema.centerSettings>) {
    const table = schema.centerSettings;
    const merged = { value: sql`${table.value} || excluded.value` };
    const [stored] = await db
      .insert(table)
      .values({ tenantId, value })
      .onConflictDoUpdate({ target: [table.tenantId, table.key], set: merged })
      .returning();
    return stored as typeof table.$inferSelect;
  }

  return {
    earlier,
    async earlierCentre(tenantId = ALPHA) {
      const rows = Object.entries(earlier).map(async ([name, leave]) => [name, await leave({ tenantId })]);
      return Object.fromEntries(await Promise.all(rows)) as EarlierCentre<typeof earlier>;
    },
  };
}

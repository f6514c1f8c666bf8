/*
 * Fills two separate places: the notifications of the managing users and the support tickets of
 * the owner. Notifications are made from the newest subscriptions and then copied for each
 * manager, so subscriptions, students and groups must be there first. Tickets come from a fixed
 * list and are stored one at a time, each followed by its question and answer.
 */
import { addDays } from '../../common/day.ts';
import { translate } from '../../common/texts.ts';
import { schema } from '../../db/client.ts';
import { MANAGING_ROLES } from '../../host/lib/notifications/inbox.ts';
import { instantOn, type Sample } from './context.ts';

const NOTICES = 30;
/**
 * Counted from the newest, so the four latest notices are unread. Older ones count as read at the
 * moment they were created.
 */
const UNREAD = 4;

/** Notifications about the latest enrolments, for the users who manage the centre. */
export async function addNotifications({ add, rows, staff }: Sample) {
  // `toSorted` leaves the list from `rows` in its order. Since one subscription in four is used,
  // 30 notices take 117 of them, and with fewer there are fewer notices.
  const latest = rows(schema.subscriptions)
    .toSorted((a, b) => Number(b.createdAt) - Number(a.createdAt))
    .filter((_, i) => i % 4 === 0) // several in a row belong to the same student
    .slice(0, NOTICES);
  const i18nKey = 'notifications.events.subscription_created';
  const notices = latest.map(({ studentId, groupId, createdAt }, i) => {
    const i18nParams = {
      studentName: rows(schema.students).find(({ id }) => id === studentId)?.fullName ?? '',
      groupName: rows(schema.groups).find(({ id }) => id === groupId)?.name ?? '',
    };
    // Holds the text both in English and as a key with its values. Both must come from the same
    // key and values, or they would say different things.
    return {
      type: 'booking_request',
      title: translate('en', `${i18nKey}.title`),
      body: translate('en', `${i18nKey}.body`, i18nParams),
      i18nKey,
      i18nParams,
      link: '/bookings',
      readAt: i < UNREAD ? null : createdAt,
      createdAt,
    };
  });
  const managers = staff.filter(({ role }) => MANAGING_ROLES.includes(role));
  // Each manager gets rows of their own: two managers and 30 notices make 60.
  await add(
    schema.notifications,
    managers.flatMap(({ id: userId }) => notices.map(notice => ({ ...notice, userId }))),
  );
}

/**
 * `ticket` is spread into the stored row as it is, so its fields must be columns of that table.
 * `question` and `answer` become the two messages.
 */
const TICKETS = [
  {
    daysAgo: 1,
    ticket: {
      subject: 'رسائل الواتساب مش بتوصل لبعض أولياء الأمور',
      priority: 'priority',
      status: 'open',
      unreadByCustomer: true,
    },
    question: 'لغينا حصة إمبارح، والإيميل وصل للكل.\nالواتساب موصلش لـ 3 من أولياء الأمور.',
    answer:
      'أهلاً بيك. راجع رقم ولي الأمر في صفحة كل طالب: الرقم الناقص مش بيتبعتله حاجة. لو الأرقام سليمة ابعتلنا أسماء الطلاب.',
  },
  {
    daysAgo: 9,
    ticket: { subject: 'إزاي أنقل طالب من مجموعة لمجموعة؟', status: 'resolved' },
    question: 'عندي طالب عايز يغيّر معاده من السبت للإثنين.',
    answer: 'من صفحة الحجوزات افتح قائمة الطالب واختار النقل، وبعدين اختار المجموعة الجديدة.',
  },
  {
    daysAgo: 48,
    ticket: { subject: 'محتاجين نضيف فرع تاني', status: 'closed' },
    question: 'فتحنا فرع في الدقي وعايزين نفصل مجموعاته عن مدينة نصر.',
    answer: 'مبروك! تقدر تضيفه من الإعدادات، في تبويب الفروع.',
  },
] as const;

/** The owner's questions to the maker's support desk. */
export async function addTickets({ add, db, staff, today }: Sample) {
  const submitterEmail = staff.find(({ role }) => role === 'super_admin')?.email;
  if (!submitterEmail) return;
  for (const { daysAgo, ticket, question, answer } of TICKETS) {
    // Made here, so that the messages can name their ticket without reading the stored row.
    const id = crypto.randomUUID();
    const asked = instantOn(addDays(today, -daysAgo), '11:20');
    // Also the ticket's `lastActivityAt`, which therefore equals the time of its last message.
    const answered = instantOn(addDays(today, -daysAgo), '15:05');
    await add(schema.supportTickets, [
      { ...ticket, id, submitterEmail, locale: 'ar', createdAt: asked, lastActivityAt: answered },
    ]);
    await db.insert(schema.supportTicketMessages).values([
      { ticketId: id, senderType: 'customer', senderEmail: submitterEmail, body: question, createdAt: asked },
      {
        ticketId: id,
        senderType: 'admin',
        senderEmail: 'support@morvelo.example',
        body: answer,
        createdAt: answered,
      },
    ]);
  }
}

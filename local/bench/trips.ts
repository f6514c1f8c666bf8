import { schema } from '../../db/client.ts';
import { type Measure, time } from './measure.ts';

const NEAR_MS = 100;
const FAR_MS = 300;
const ROUNDS = 3;

/** How many round trips to the database a save takes. */
export const trips: Measure = async ground => {
  const { make, database } = ground;
  const host = await ground.startHost();
  await host.signIn('admin@alpha.test'); // unlike an owner's, an admin's permissions are looked up
  await ground.pointAtStandIns();
  const { api } = host;

  const student = () => make.student();
  const saves = {
    approve: {
      aim: 10,
      async prepare() {
        const { id } = await make.row(schema.bookingRequests, {
          requestedGroupId: (await make.group()).id,
          studentName: `Applicant ${crypto.randomUUID()}`,
          parentPhone: '01012345678',
        });
        return () => api.bookingRequests.approve(id);
      },
    },
    cancelLesson: {
      aim: 4,
      async prepare() {
        const { groupId } = await make.enrolment();
        const lesson = { groupId, originalDate: '2027-03-06', originalStartTime: '16:00' };
        return () => api.lessons.cancel({ ...lesson, originalEndTime: '17:30', withoutWaiting: true });
      },
    },
    sell: {
      aim: 6,
      async prepare() {
        const product = await make.row(schema.products, { name: 'مذكرة', price: '50', currentStock: 9 });
        const { id: studentId } = await student();
        return () => api.inventory.sell({ productId: product.id, studentId, qty: 1 });
      },
    },
    enrol: {
      aim: 5,
      async prepare() {
        const [{ id: groupId }, { id: studentId }] = [await make.group(), await student()];
        return () => api.subscriptions.create({ groupId, studentId });
      },
    },
    pay: {
      aim: 6,
      async prepare() {
        const name = crypto.randomUUID();
        const rank = Number.parseInt(name.slice(0, 7), 16);
        const tier = await make.row(schema.membershipTiers, { name, rank, entryMode: 'paid' });
        const { id: studentId } = await student();
        const payment = { amountEgp: 200, method: 'cash' } as const;
        return () => api.memberships.assignTier({ tierId: tier.id, studentId, payment });
      },
    },
    checkIn: {
      aim: 3,
      async prepare() {
        const { groupId, studentId } = await make.enrolment();
        const session = await make.row(schema.attendanceSessions, { groupId });
        return () => api.attendance.addCheckin(session.id, studentId, 'manual');
      },
    },
  };

  const lines = ['round trips of a save'];
  for (const [name, { aim, prepare }] of Object.entries(saves)) {
    async function measure(roundTripMs: number) {
      const taken = [];
      for (let round = 0; round < ROUNDS; round++) {
        const save = await prepare();
        database.delay(roundTripMs);
        taken.push(await time(save));
        database.delay(0);
      }
      return Math.min(...taken); // other work of the machine only makes it slower
    }
    // The difference between two delays leaves out everything that isn't a round trip.
    const [near, far] = [await measure(NEAR_MS), await measure(FAR_MS)];
    const count = ((far - near) / (FAR_MS - NEAR_MS)).toFixed(1);
    lines.push(`${name.padEnd(24)}${count} (aim ${aim})`);
  }
  return lines;
};

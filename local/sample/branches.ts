/*
 * Adds two branches, dated 400 days ago, the first of them as the default. Their managers are the
 * first staff users with the roles admin and moderator; without such a user the id is left
 * undefined.
 */
import { addDays } from '../../common/day.ts';
import { schema } from '../../db/client.ts';
import { instantOn, type Sample } from './context.ts';

export async function addBranches({ add, staff, today }: Sample) {
  const createdAt = instantOn(addDays(today, -400));
  const manager = (role: string) => staff.find(user => user.role === role)?.id;
  await add(schema.branches, [
    {
      name: 'فرع مدينة نصر',
      address: '42 شارع عباس العقاد، مدينة نصر، القاهرة',
      phone: '+201001234567',
      isDefault: true,
      managerUserId: manager('admin'),
      createdAt,
    },
    {
      name: 'فرع الدقي',
      address: '15 شارع مصدق، الدقي، الجيزة',
      phone: '+201227654321',
      managerUserId: manager('moderator'),
      createdAt,
    },
  ]);
}

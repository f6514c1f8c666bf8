import { Smartphone, Ticket } from 'lucide-react';
import type { PaymentMethod } from './booking.ts';

const SIGNS = { booking_code: Ticket, e_wallet: Smartphone };

export function MethodName({ method, children }: { method: PaymentMethod; children: string }) {
  const Sign = SIGNS[method];
  return (
    <span className="flex items-center gap-2">
      <Sign />
      {children}
    </span>
  );
}

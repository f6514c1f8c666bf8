import { ALPHA } from '../sample/index.ts';
import { type Measure, middle, startNearHost } from './measure.ts';

const REQUESTS = 3000;

/** Every tenth request has a photo of 3 MB. */
export const bookingReview: Measure = async ground => {
  await ground.database.query(
    `insert into booking_requests (tenant_id, student_name, parent_phone, payment_method, payment_proof_url)
     select $1, 'طالب ' || n, '+2010' || n, 'e_wallet', case when n % 10 = 0 then repeat(md5(n::text), 100000) end
     from generate_series(1, $2) n`,
    [ALPHA, REQUESTS],
  );
  const page = await ground.openWindow(await startNearHost(ground));
  await page.getByRole('navigation').first().waitFor();

  const openings: number[] = [];
  for (let i = 0; i < 7; i++) openings.push(await page.evaluate(timeOpening));
  const bookingReviewMs = middle(openings);
  return {
    figures: { bookingReviewMs },
    lines: [`page of ${REQUESTS} booking requests: ${bookingReviewMs} ms (aim 600)`],
  };
};

async function timeOpening() {
  const showsRows = () => document.querySelector('main tbody')?.textContent?.includes('+2010');
  location.hash = '#/semesters';
  while (showsRows()) await new Promise(requestAnimationFrame);
  const start = performance.now();
  location.hash = '#/booking-requests';
  while (!showsRows()) await new Promise(requestAnimationFrame);
  return performance.now() - start;
}

import { ArrowRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { Link } from 'react-router-dom';

/** Leads from a card to the page that has all of it. */
export const MoreLink = ({ to, children }: { to: string; children: ReactNode }) => (
  <Link className="btn btn-link btn-sm" to={to}>
    {children}
    <ArrowRight />
  </Link>
);

import { ArrowRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { Link } from 'react-router-dom';

export const MoreLink = ({ to, children }: { to: string; children: ReactNode }) => (
  <Link className="btn btn-link btn-sm" to={to}>
    {children}
    <ArrowRight />
  </Link>
);

import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconTile } from '../../shell/kit/index.ts';

/** Quieter than `EmptyState`, since a new centre's dashboard has many empty cards. */
export const NothingYet = ({ icon, children }: { icon: LucideIcon; children: ReactNode }) => (
  <div className="muted grid flex-1 content-center justify-items-center gap-2 px-4 py-8 text-center">
    <IconTile icon={icon} />
    <p>{children}</p>
  </div>
);

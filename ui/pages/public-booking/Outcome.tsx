import { CircleCheck, TriangleAlert } from 'lucide-react';
import { IconTile } from '../../shell/kit/index.ts';

export const Outcome = ({ title, text, failed }: { title: string; text: string; failed?: boolean }) => (
  <div className="flex flex-col items-center gap-2 py-4 text-center" role="status">
    <IconTile icon={failed ? TriangleAlert : CircleCheck} tone={failed ? 'warning' : 'success'} size="lg" />
    <h2 className="font-semibold text-xl">{title}</h2>
    <p className="muted">{text}</p>
  </div>
);

import type { ReactNode } from 'react';
import './settings.css';

interface SectionProps {
  title?: string;
  help?: string;
  children?: ReactNode;
}

/** One topic of a card, separated by a line. */
export const Section = ({ title, help, children }: SectionProps) => (
  <div className="form settings-section">
    {title && (
      <div>
        <h3 className="font-semibold">{title}</h3>
        {help && <p className="hint">{help}</p>}
      </div>
    )}
    {children}
  </div>
);

/** A bordered group of fields within a section. */
export const Frame = ({ children }: { children: ReactNode }) => (
  <div className="form rounded-lg border border-line p-4">{children}</div>
);

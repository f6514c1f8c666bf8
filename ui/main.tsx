import './styles/index.css';
import { createRoot } from 'react-dom/client';
import { App } from './App.tsx';
import { refreshInPauses } from './shell/data/outdated.ts';

// The mark of cancelled lessons. If its font arrived only with the schedule, the whole page would be laid out twice.
document.fonts.load('1em Geist', '❌');

// Errors that a `PageBoundary` catches are reported like uncaught ones.
createRoot(document.getElementById('root') as HTMLElement, {
  onCaughtError: error => reportError(error),
}).render(<App />);
refreshInPauses();

import './styles/index.css';
import { createRoot } from 'react-dom/client';
import { App } from './App.tsx';

// Now, since a page is laid out anew when a font arrives, and the schedule would be as it is drawn.
document.fonts.load('1em Geist', '❌');

// Errors that a `PageBoundary` catches are reported like uncaught ones.
createRoot(document.getElementById('root') as HTMLElement, {
  onCaughtError: error => reportError(error),
}).render(<App />);

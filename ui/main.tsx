import './styles/index.css';
import { createRoot } from 'react-dom/client';
import { App } from './App.tsx';

// Errors that a `PageBoundary` catches are reported like uncaught ones.
createRoot(document.getElementById('root') as HTMLElement, {
  onCaughtError: error => reportError(error),
}).render(<App />);

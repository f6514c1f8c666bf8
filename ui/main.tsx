import './styles/index.css';
import { createRoot } from 'react-dom/client';
import { App } from './App.tsx';

// An error that a page's boundary has caught is still reported as one that nobody expected.
createRoot(document.getElementById('root') as HTMLElement, {
  onCaughtError: error => reportError(error),
}).render(<App />);

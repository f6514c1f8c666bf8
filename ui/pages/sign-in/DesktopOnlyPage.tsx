import { GraduationCap } from 'lucide-react';

/** Shown if the screens are opened in a browser. In English only: there is no language context and no host. */
export const DesktopOnlyPage = () => (
  <div className="entry">
    <main className="card">
      <header>
        <span className="icon-tile lg tone-primary">
          <GraduationCap className="icon icon-lg" />
        </span>
        <h1>Morvelo Pro</h1>
        <p>This is a desktop application.</p>
      </header>
      <p>
        Please open <b>Morvelo Pro</b> from your installed apps. The browser version is not supported.
      </p>
      <footer>
        Developers: <code className="code">npm start</code> opens the desktop window by itself.
      </footer>
    </main>
  </div>
);

import { Fragment, useEffect, useState } from 'react';
import { slots } from './domains.ts';
import { CreateFirstAdminWizard } from './pages/sign-in/CreateFirstAdminWizard.tsx';
import { DesktopOnlyPage } from './pages/sign-in/DesktopOnlyPage.tsx';
import { FirstRunSetup, isFirstRunDone } from './pages/sign-in/FirstRunSetup.tsx';
import { AppRoutes } from './routes.tsx';
import { LanguageProvider } from './shell/contexts/language.tsx';
import { AuthzProvider, UserContext, VerticalProvider } from './shell/contexts/session.tsx';
import { ThemeProvider } from './shell/contexts/theme.tsx';
import { api, hasBridge } from './shell/data/api.ts';
import { DraftsProvider } from './shell/data/drafts.tsx';
import { useOperation } from './shell/data/operations.ts';
import { KitProvider } from './shell/kit/index.ts';

export const App = () =>
  hasBridge ? (
    <ThemeProvider>
      <LanguageProvider>
        <KitProvider>
          <Session />
        </KitProvider>
      </LanguageProvider>
    </ThemeProvider>
  ) : (
    <DesktopOnlyPage />
  );

/** Draws nothing until it is known who is signed in, so that no login page flashes up before the application. */
function Session() {
  const { data: start, reload } = useOperation(loadStart, [], { loadedOnce: true });
  const user = start?.user ?? null;

  useEffect(() => {
    const onStorage = ({ key }: StorageEvent) => key === 'morvelo:auth-changed' && reload();
    window.addEventListener('storage', onStorage);
    return () => window.removeEventListener('storage', onStorage);
  }, [reload]);

  useEffect(() => {
    if (!user) return;
    window.addEventListener('morvelo:auth-expired', leaveExpiredSession);
    return () => window.removeEventListener('morvelo:auth-expired', leaveExpiredSession);
  }, [user]);

  return (
    start && (
      <UserContext value={user}>
        <DraftsProvider key={user?.id}>
          <AppGate firstAdmin={start.firstAdmin} />
        </DraftsProvider>
      </UserContext>
    )
  );
}

type FirstAdminStatus = Awaited<ReturnType<typeof api.auth.getFirstAdminStatus>>;

/** Never fails: without a session the login is shown, where the user can try again. */
async function loadStart() {
  let firstAdmin: FirstAdminStatus | undefined;
  try {
    firstAdmin = await api.auth.getFirstAdminStatus();
    const { user } = await api.auth.getSession();
    return { firstAdmin, user };
  } catch (error) {
    console.error('bootstrap failed', error);
    return { firstAdmin, user: null };
  }
}

/** `?expired` makes the login page say that the session has expired. */
async function leaveExpiredSession() {
  await api.auth.signOut().catch(() => {});
  window.history.replaceState(null, '', '#/login?expired');
  window.location.reload();
}

const { BranchProvider = Fragment } = slots;

function AppGate({ firstAdmin }: { firstAdmin?: FirstAdminStatus }) {
  const [firstRunDone, setFirstRunDone] = useState(isFirstRunDone);
  if (!firstRunDone) return <FirstRunSetup onDone={() => setFirstRunDone(true)} />;
  if (firstAdmin?.needed)
    return <CreateFirstAdminWizard {...firstAdmin} onDone={() => window.location.reload()} />;
  return (
    <AuthzProvider>
      <BranchProvider>
        <VerticalProvider>
          <AppRoutes />
        </VerticalProvider>
      </BranchProvider>
    </AuthzProvider>
  );
}

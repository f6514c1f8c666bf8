import { ArrowLeft, KeyRound, ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router-dom';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { Button, Card, PageHeader } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { type Account, AccountCard } from './AccountCard.tsx';
import { PasswordDialog } from './PasswordDialog.tsx';

export default function MyProfilePage() {
  const { t } = useLanguage();
  const navigate = useNavigate();
  const [changingPassword, setChangingPassword] = useState(false);
  const account = useOperation(loadAccount, [], { failed: 'profile.toast.load_failed' });

  if (!account.data)
    return <Pending operation={account} label={t('profile.loading')} failure={t('profile.not_available')} />;

  return (
    <>
      <PageHeader
        icon={PAGES.profile.icon}
        tone={PAGES.profile.accent}
        title={<bdi>{account.data.name || account.data.email}</bdi>}
        actions={
          <Button icon={ArrowLeft} onClick={() => navigate(-1)}>
            {t('profile.back')}
          </Button>
        }
      />
      <AccountCard account={account.data} onSaved={saved => account.setData(() => saved)} />
      <Card
        className="max-w-2xl"
        icon={ShieldCheck}
        tone="mint"
        title={t('profile.security_title')}
        description={t('profile.security_description')}
      >
        <Button icon={KeyRound} onClick={() => setChangingPassword(true)}>
          {t('profile.change_password_btn')}
        </Button>
      </Card>
      {changingPassword && <PasswordDialog onClose={() => setChangingPassword(false)} />}
    </>
  );
}

/** The session keeps the name from the sign-in. A name saved since is only in the database. */
async function loadAccount(): Promise<Account> {
  const me = await api.auth.me();
  return (await api.users.get(me.id)) ?? me;
}

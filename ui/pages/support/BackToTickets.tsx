import { ArrowLeft } from 'lucide-react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Button } from '../../shell/kit/index.ts';

export function BackToTickets({ onClick }: { onClick: () => void }) {
  const { t } = useLanguage();
  return (
    // The button that opened this view has disappeared, and the focus with it.
    <Button autoFocus variant="ghost" icon={ArrowLeft} className="self-start" onClick={onClick}>
      {t('support.back_to_list')}
    </Button>
  );
}

import type { LucideIcon } from 'lucide-react';
import { useBranch } from '../../shell/contexts/branch.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Button, Card, EmptyState } from '../../shell/kit/index.ts';

/** Below a list in which another branch's record would fit the search better. */
export function InOtherBranch({ icon, title }: { icon: LucideIcon; title: string }) {
  const { t } = useLanguage();
  const { scopedToBranch, setActiveBranchId } = useBranch();
  return (
    <Card>
      <EmptyState
        icon={icon}
        title={title}
        action={
          !scopedToBranch && (
            <Button onClick={() => setActiveBranchId(null)}>{t('branches.all_branches')}</Button>
          )
        }
      />
    </Card>
  );
}

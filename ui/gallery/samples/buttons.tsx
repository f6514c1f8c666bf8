/*
 * Draws sample button rows and a page header out of kit components, with fixed content and no
 * actions of its own behind the buttons. Visible text comes from two places: say receives an
 * Arabic and an English wording side by side, while t looks up a shared key such as common.saving.
 * Neither component holds state or takes props, so what they show depends only on those hooks and
 * the literals written here.
 */
import { Archive, Funnel, ListChecks, Pencil, Plus, Trash2, Upload, UsersRound } from 'lucide-react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Button, type ButtonProps, Card, CopyButton, IconButton, PageHeader } from '../../shell/kit/index.ts';

import { useSay } from './say.ts';

export function Header() {
  const say = useSay();
  // The wrapper takes two columns of the surrounding grid from the lg breakpoint up, so the
  // component expects to be placed directly inside a grid that has them.
  return (
    <div className="lg:col-span-2">
      <PageHeader
        icon={UsersRound}
        tone="peach"
        title={say('المجموعات', 'Groups')}
        subtitle={say('إنشاء مجموعات مرتبطة بالترم والمادة', 'Groups tied to a semester and a subject')}
        actions={
          <>
            <Button icon={Archive}>{say('المؤرشفة', 'Archived')}</Button>
            <Button icon={Upload}>{say('استيراد', 'Import')}</Button>
            <Button variant="primary" icon={Plus}>
              {say('إضافة مجموعة', 'Add group')}
            </Button>
          </>
        }
      />
    </div>
  );
}

export function Buttons() {
  const say = useSay();
  const { t } = useLanguage();
  // The tuple annotation keeps each position's type; without it the rows would widen to arrays of
  // mixed values and variant would no longer fit Button. The link row passes undefined to show a
  // button with no icon.
  const kinds: [ButtonProps['variant'], ButtonProps['icon'], string][] = [
    ['primary', Plus, say('أساسي', 'Primary')],
    ['outline', Upload, say('محدّد', 'Outline')],
    ['soft', ListChecks, say('هادي', 'Soft')],
    ['ghost', Funnel, say('شفاف', 'Ghost')],
    ['danger', Trash2, say('حذف', 'Delete')],
    ['danger-quiet', Trash2, say('حذف هادي', 'Quiet delete')],
    ['link', undefined, say('رابط', 'Link')],
  ];
  // Each kind yields three buttons: plain, disabled and busy. The contents class removes the
  // wrapper's own box, so the buttons become direct cells of the three-column grid, and 7 kinds
  // fill 7 rows. Variant doubles as the React key, so a kind may be listed once.
  return (
    <Card title={say('الأزرار', 'Buttons')}>
      <div className="grid grid-cols-3 justify-items-start gap-2.5">
        {kinds.map(([variant, icon, label]) => (
          <div key={variant} className="contents">
            <Button variant={variant} icon={icon}>
              {label}
            </Button>
            <Button variant={variant} icon={icon} disabled>
              {label}
            </Button>
            <Button variant={variant} icon={icon} busy>
              {t('common.saving')}
            </Button>
          </div>
        ))}
      </div>
      <div className="actions mt-4 items-center">
        <Button variant="primary" size="lg">
          {say('كبير', 'Large')}
        </Button>
        <Button variant="primary">{say('عادي', 'Normal')}</Button>
        <Button variant="primary" size="sm">
          {say('صغير', 'Small')}
        </Button>
        <IconButton icon={Pencil} label={t('common.edit')} variant="outline" />
        <IconButton icon={Pencil} label={t('common.edit')} variant="outline" size="sm" />
        <CopyButton value="BK-2026-7QX4M1ZD" />
        <CopyButton value="BK-2026-7QX4M1ZD" iconOnly silent />
      </div>
    </Card>
  );
}

/*
 * Demonstrates what opens above the page: menus, popovers, tooltips, confirmations, toasts and a
 * form dialog. One component owns the state for all of them, and most menu and confirmation
 * results end up as text in a single output element, so the outcome of a click can be read on the
 * page. The dialog is controlled from there: it receives its open flag and asks for changes
 * through a callback. No action touches real data, including the delete and send entries.
 */
import { Copy, Pencil, Send, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { toast } from 'sonner';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { useForm } from '../../shell/data/form.ts';
import {
  Button,
  Card,
  DateInput,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Field,
  FieldRow,
  Ltr,
  Menu,
  MenuItem,
  MenuLine,
  NumberInput,
  PhoneInput,
  PointPopover,
  Popover,
  Switch,
  Tooltip,
  useConfirm,
  usePageLook,
} from '../../shell/kit/index.ts';

import { StudentField } from './fields.tsx';
import { useSay } from './say.ts';

export function Layers() {
  const say = useSay();
  const t = useVerticalT();
  const confirm = useConfirm();
  const [open, setOpen] = useState(false);
  // Undefined means the popover is closed. The coordinates are clientX and clientY, measured from
  // the viewport and not from the page. Since they are wrapped in an object, a click at x 0 still
  // counts as set in the check that renders the popover.
  const [point, setPoint] = useState<{ x: number; y: number }>();
  const [ownLook, setOwnLook] = useState(false);
  const [answer, setAnswer] = useState('');

  // Waits for the confirmation to settle, then writes its result as text; nothing is deleted. The
  // menu's delete entry passes true and the plain confirm button passes false, so both looks use
  // the same wording.
  async function ask(dangerous: boolean) {
    const title = say('حذف المجموعة دي نهائياً؟', 'Delete this group for good?');
    const body = say('لا يمكن التراجع عن هذا الإجراء.', 'This cannot be undone.');
    setAnswer(String(await confirm({ title, body, dangerous })));
  }

  // Unlike ask, this hands setAnswer over as onChoose, so the answer arrives through the callback
  // and the return value of confirm goes unused. Each title mixes Arabic and Latin script on
  // purpose of layout: in both wordings the name is in the opposite script, which exercises text
  // direction.
  const choose = () =>
    confirm({
      title: say('Mona يبقى مين؟', 'Who is منى?'),
      choices: [
        { id: 'mona', text: say('منى سامي', 'Mona Samy'), hint: say('أولى ثانوي', 'Grade 10') },
        { id: 'menna', text: say('منة سامي', 'Menna Samy') },
      ],
      onChoose: setAnswer,
    });

  // The pointer popover and PublicLook are mounted only while their state is set, whereas
  // SaleDialog stays mounted and is steered by open. The warning toast has an infinite duration,
  // so it does not time out as a toast with a finite duration would. Its action handler is empty.
  return (
    <Card title={say('الطبقات', 'Layers')}>
      <div className="actions">
        <Menu align="start" trigger={<Button>{say('قائمة', 'Menu')}</Button>}>
          <MenuItem icon={Pencil} onSelect={() => setAnswer('edit')}>
            {t('common.edit')}
          </MenuItem>
          <MenuItem icon={Copy} onSelect={() => setAnswer('duplicate')} selected>
            {t('common.duplicate')}
          </MenuItem>
          <MenuItem icon={Send} onSelect={() => setAnswer('send')} disabled>
            {say('ابعت اللينك', 'Send link')}
          </MenuItem>
          <MenuLine />
          <MenuItem icon={Trash2} danger onSelect={() => ask(true)}>
            {t('common.delete')}
          </MenuItem>
        </Menu>
        <Popover trigger={<Button>{say('لوحة', 'Popover')}</Button>}>
          <h3>{say('فيزياء 3ث', 'Physics 3')}</h3>
          <Ltr>16:00–18:00</Ltr>
        </Popover>
        <Tooltip text={say('نقل الطالب لمجموعة تانية', 'Move the student to another group')}>
          <Button>{say('تلميح', 'Tooltip')}</Button>
        </Tooltip>
        <Button onClick={() => ask(false)}>{say('تأكيد', 'Confirm')}</Button>
        <Button onClick={choose}>{say('اختيار', 'Choice')}</Button>
        <Button onClick={() => setOpen(true)}>{say('نافذة', 'Dialog')}</Button>
        <Button onClick={event => setPoint({ x: event.clientX, y: event.clientY })}>
          {say('عند المؤشر', 'At the pointer')}
        </Button>
        {point && (
          <PointPopover {...point} width={200} onClose={() => setPoint(undefined)}>
            <Ltr>16:00–18:00</Ltr>
          </PointPopover>
        )}
        <Switch checked={ownLook} onChange={setOwnLook} label={say('صفحة عامة', 'Public page')} />
        {ownLook && <PublicLook />}
        <output>{answer}</output>
      </div>
      <div className="actions mt-4">
        <Button
          onClick={() => toast.success(say('تم إرسال الإشعارات لـ 24 طالب', 'Notices sent to 24 students'))}
        >
          {say('إشعار نجاح', 'Success toast')}
        </Button>
        <Button
          onClick={() =>
            toast.error(t('archive.delete_failed'), { description: t('errors.group_has_sessions') })
          }
        >
          {say('إشعار خطأ', 'Error toast')}
        </Button>
        <Button
          onClick={() =>
            toast.warning(say('تم الإرسال لـ 18 من 24 طالب', 'Sent to 18 of 24 students'), {
              duration: Number.POSITIVE_INFINITY,
              action: { label: say('تاني', 'Again'), onClick() {} },
            })
          }
        >
          {say('إشعار تنبيه', 'Warning toast')}
        </Button>
      </div>
      <SaleDialog open={open} onOpenChange={setOpen} />
    </Card>
  );
}

/**
 * Exists so that usePageLook can be switched on and off. A hook may not be called conditionally,
 * but a component may be mounted conditionally, so the caller's switch mounts this one and the
 * hook runs only while it is there. It draws nothing.
 */
function PublicLook() {
  usePageLook('en', 'light');
  return null;
}

/**
 * Open state belongs to the parent: the dialog, the cancel button and the form all close through
 * onOpenChange. Cancel calls it directly without going through the form, while the save button is
 * a submit button that reaches form.submit through DialogContent.
 */
function SaleDialog({ open, onOpenChange }: { open: boolean; onOpenChange: (open: boolean) => void }) {
  const say = useSay();
  const { t } = useLanguage();
  // The keys of initial are the names that form.bind accepts: amount, day and phone. The cast on
  // amount is needed because a bare null would be inferred as null alone and leave no room for a
  // number. The student picker keeps its own state, so the chosen student is not among these
  // values.
  const form = useForm({
    initial: { amount: null as number | null, day: '2026-10-12', phone: '' },
    // Stands in for a real request: it resolves to true at once and ignores the values.
    save: async () => true,
    guarded: false,
    // Passes the form's request to close up to the parent, which then sets open to false.
    close: () => onOpenChange(false),
  });
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent onSubmit={form.submit}>
        <DialogHeader>
          <DialogTitle>{say('تغيير شريحة العضوية', 'Change membership tier')}</DialogTitle>
          <DialogDescription>
            {say('المميزات بتتطبّق تلقائياً.', 'Perks apply automatically.')}
          </DialogDescription>
        </DialogHeader>
        <DialogBody>
          <StudentField />
          <FieldRow>
            <Field
              label={say('المبلغ (جنيه)', 'Amount (EGP)')}
              required
              error={say('اكتب المبلغ المدفوع.', 'Enter the amount paid.')}
            >
              <NumberInput {...form.bind('amount')} decimals={2} min={0} />
            </Field>
            <Field label={say('تاريخ الدفع', 'Payment date')}>
              <DateInput {...form.bind('day')} />
            </Field>
          </FieldRow>
          <Field label={say('هاتف ولي الأمر', 'Parent’s phone')}>
            <PhoneInput {...form.bind('phone')} />
          </Field>
        </DialogBody>
        <DialogFooter>
          <Button onClick={() => onOpenChange(false)}>{t('common.cancel')}</Button>
          <Button type="submit" variant="primary">
            {t('common.save')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

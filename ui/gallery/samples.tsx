/*
 * Draws cards that show the kit's controls in their variants and states, filled with invented
 * texts and rows. The components in the exported list take no props and keep what the user types
 * or picks in local state, so nothing is loaded or saved. Texts come from two places: `useSay`
 * picks between an Arabic and an English string written side by side, while `t` looks up keys such
 * as `common.edit`. One sample hands its open flag to a dialog component and gets it back through
 * a callback; the others work alone.
 */
import {
  Archive,
  CircleCheck,
  CircleX,
  Clock,
  Copy,
  Funnel,
  GraduationCap,
  Info,
  ListChecks,
  Mail,
  Pencil,
  Plus,
  Printer,
  Send,
  Trash2,
  Upload,
  UsersRound,
} from 'lucide-react';
import { useMemo, useState } from 'react';
import { toast } from 'sonner';
import { useLanguage } from '../shell/contexts/language.tsx';
import {
  Banner,
  Button,
  type ButtonProps,
  Card,
  ChartTooltip,
  Checkbox,
  CopyButton,
  DateInput,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  EmptyState,
  ErrorState,
  Field,
  FieldRow,
  FilterPill,
  FilterPills,
  Filters,
  IconButton,
  Input,
  LoadingState,
  Ltr,
  Menu,
  MenuItem,
  MenuLabel,
  MenuLine,
  PageHeader,
  Pagination,
  Paper,
  PhoneInput,
  Popover,
  SearchField,
  Select,
  Skeleton,
  StatusBadge,
  Switch,
  Table,
  Tabs,
  Textarea,
  Tooltip,
  useConfirm,
  usePagination,
} from '../shell/kit/index.ts';

/** The gallery's own texts stand beside each other here, not in the text tables of the application. */
function useSay() {
  // Being a hook, this has to run at the top level of a component. The function it returns is an
  // ordinary one and may be called in loops, handlers and nested JSX. Both strings are passed on
  // each call and `isRTL` selects one, so a component calling this re-renders into the other
  // language when the context changes.
  const { isRTL } = useLanguage();
  return (arabic: string, english: string) => (isRTL ? arabic : english);
}

/**
 * The wrapper spans both columns from the `lg` breakpoint up, which works only while the parent is
 * a grid with two columns at that width. The three actions have no handlers and show layout only.
 */
function Header() {
  const say = useSay();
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

/**
 * Draws each variant as a row of three: normal, disabled and busy. Seven variants therefore give
 * 21 buttons. The row below them holds the sizes, the icon buttons and both forms of the copy
 * button.
 */
function Buttons() {
  const say = useSay();
  const { t } = useLanguage();
  // Each tuple is variant, icon, label. The variant is also the React key further down, so list it
  // once only. `undefined` in the icon slot gives a button without an icon, as for `link`. Typing
  // the tuples through `ButtonProps` makes a misspelt variant a compile error.
  const kinds: [ButtonProps['variant'], ButtonProps['icon'], string][] = [
    ['primary', Plus, say('أساسي', 'Primary')],
    ['outline', Upload, say('محدّد', 'Outline')],
    ['soft', ListChecks, say('هادي', 'Soft')],
    ['ghost', Funnel, say('شفاف', 'Ghost')],
    ['danger', Trash2, say('حذف', 'Delete')],
    ['danger-quiet', Trash2, say('حذف هادي', 'Quiet delete')],
    ['link', undefined, say('رابط', 'Link')],
  ];
  // The `contents` class takes the wrapping div out of the layout, so its three buttons become
  // direct cells of the three-column grid. Without it each div would fill one cell and the rows
  // would collapse into it. The busy button shows the shared saving text in place of its own
  // label.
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

/**
 * Shows the form fields with live state, apart from the e-mail field, which gets a constant empty
 * value and a handler that drops its input.
 */
function Fields() {
  const say = useSay();
  // Three inputs share this value: the plain one, the one with an error and the disabled one.
  // Typing in either of the first two changes all three. The initial text is taken on the first
  // render only, so a later language switch leaves it as it was.
  const [name, setName] = useState(say('نورهان سامي', 'Nourhan Samy'));
  // The empty string matches none of the `subjects` values, so the select starts with nothing
  // chosen and has its placeholder to show.
  const [subject, setSubject] = useState('');
  const [day, setDay] = useState('2026-10-12');
  // Kept as a string although the input is of type `number`, so a half-typed or emptied field can
  // be held as it is.
  const [amount, setAmount] = useState('1250');
  // The hint under the phone field prints this state directly, so it reveals exactly what
  // `PhoneInput` hands back on each change. `Ltr` wraps it because the digits and plus sign should
  // keep their order on a right-to-left page.
  const [phone, setPhone] = useState('+201005550142');
  const [notes, setNotes] = useState('');
  // Built anew on each render so that the labels follow the language. The `value` strings stay the
  // same in both, which keeps the chosen subject valid after a switch.
  const subjects = [
    { value: 'physics', label: say('الفيزياء', 'Physics') },
    { value: 'chemistry', label: say('الكيمياء', 'Chemistry') },
    { value: 'biology', label: say('الأحياء', 'Biology') },
  ];
  return (
    <Card title={say('الحقول', 'Fields')}>
      <div className="form">
        <FieldRow>
          <Field label={say('الاسم', 'Name')} required>
            <Input
              value={name}
              onChange={setName}
              placeholder={say('مثال: محمد أحمد', 'e.g. Mohamed Ahmed')}
            />
          </Field>
          <Field label={say('خطأ', 'Error')} error={say('الاسم ده مستخدم قبل كده', 'This name is taken')}>
            <Input value={name} onChange={setName} />
          </Field>
        </FieldRow>
        <FieldRow>
          <Field label={say('المادة', 'Subject')}>
            <Select
              value={subject}
              onChange={setSubject}
              options={subjects}
              placeholder={say('اختار المادة', 'Choose a subject')}
            />
          </Field>
          <Field label={say('تاريخ', 'Date')}>
            <DateInput value={day} onChange={setDay} />
          </Field>
        </FieldRow>
        <FieldRow>
          <Field label={say('مبلغ', 'Amount')}>
            <Input type="number" value={amount} onChange={setAmount} affix={say('جنيه', 'EGP')} />
          </Field>
          <Field label={say('هاتف', 'Phone')} hint={<Ltr>{phone}</Ltr>}>
            <PhoneInput value={phone} onChange={setPhone} />
          </Field>
        </FieldRow>
        <FieldRow>
          <Field label={say('معطّل', 'Disabled')}>
            <Input value={name} onChange={setName} disabled />
          </Field>
          <Field label={say('الإيميل', 'E-mail')}>
            <Input type="email" icon={Mail} value="" onChange={() => {}} placeholder="name@example.com" />
          </Field>
        </FieldRow>
        <Field label={say('ملاحظات', 'Notes')} hint={say('للإدارة بس', 'For the office only')}>
          <Textarea
            value={notes}
            onChange={setNotes}
            placeholder={say('ملاحظات داخلية للإدارة...', 'Notes for the office...')}
          />
        </Field>
      </div>
    </Card>
  );
}

/**
 * Shows controls that pick between states. The small row in the middle pins checkboxes and
 * switches to off, mixed and disabled by giving them constant values and empty handlers; those
 * have only an `aria-label` for a name.
 */
function Choices() {
  const say = useSay();
  // Drives both the labelled checkbox and the labelled switch, so toggling one moves the other.
  const [on, setOn] = useState(true);
  // The union keeps the state to the three tab ids used below. The panel prints the current id
  // itself, untranslated, as proof that the change arrived.
  const [tab, setTab] = useState<'details' | 'groups' | 'attendance'>('details');
  // Only decides which pill is active. The counts are fixed numbers, with 21 active and 3 inactive
  // adding up to the 24 of all, and must be kept in step by hand.
  const [filter, setFilter] = useState('all');
  // Here the empty string is a real option, the one for all teachers, so the select opens with
  // that label. Compare the subject select, where it means that nothing has been chosen.
  const [teacher, setTeacher] = useState('');
  const [search, setSearch] = useState('');
  return (
    <Card title={say('الاختيار', 'Choices')}>
      <div className="form">
        <Checkbox
          checked={on}
          onChange={setOn}
          label={say('إرسال إشعارات بالإيميل', 'Send e-mail notices')}
          hint={say('بيوصل لكل الطلاب المسجلين في المجموعة.', 'Reaches every student of the group.')}
        />
        <Switch checked={on} onChange={setOn} label={say('سجّل الدفع دلوقتي', 'Record payment now')} />
        <div className="actions items-center">
          <Checkbox checked={false} onChange={() => {}} aria-label="off" />
          <Checkbox checked="indeterminate" onChange={() => {}} aria-label="mixed" />
          <Checkbox checked onChange={() => {}} disabled aria-label="disabled" />
          <Switch checked={false} onChange={() => {}} aria-label="off" />
          <Switch checked onChange={() => {}} disabled aria-label="disabled" />
        </div>
        <Filters>
          <SearchField
            value={search}
            onChange={setSearch}
            placeholder={say('ابحث في المجموعات...', 'Search groups...')}
          />
          <Select
            value={teacher}
            onChange={setTeacher}
            aria-label={say('المدرس', 'Teacher')}
            options={[
              { value: '', label: say('كل المدرسين', 'All teachers') },
              { value: '1', label: say('أ. محمود حلمي', 'Mahmoud Helmy') },
              { value: '2', label: say('د. هالة منصور', 'Dr Hala Mansour') },
            ]}
          />
        </Filters>
        <FilterPills>
          <FilterPill active={filter === 'all'} onClick={() => setFilter('all')} count={24}>
            {say('الكل', 'All')}
          </FilterPill>
          <FilterPill active={filter === 'active'} onClick={() => setFilter('active')} count={21}>
            {say('نشط', 'Active')}
          </FilterPill>
          <FilterPill active={filter === 'inactive'} onClick={() => setFilter('inactive')} count={3}>
            {say('غير نشط', 'Inactive')}
          </FilterPill>
        </FilterPills>
        <Tabs
          value={tab}
          onChange={setTab}
          tabs={[
            { id: 'details', label: say('البيانات', 'Details') },
            { id: 'groups', label: say('المواد والمجموعات', 'Subjects & groups') },
            { id: 'attendance', label: say('الحضور', 'Attendance') },
          ]}
        >
          {tab}
        </Tabs>
      </div>
    </Card>
  );
}

/**
 * Shows the status variants with icons, one badge with no variant, and the accent colours.
 */
function Badges() {
  const say = useSay();
  // `as const` keeps the accent names as literal types; as plain strings they would not fit a
  // variant prop that accepts a fixed set of names. Each name serves as key, variant and visible
  // text, so it reads the same in both languages.
  return (
    <Card title={say('الشارات', 'Badges')}>
      <div className="actions">
        <StatusBadge variant="success" icon={CircleCheck}>
          {say('نشط', 'Active')}
        </StatusBadge>
        <StatusBadge variant="warning" icon={Clock}>
          {say('قيد المراجعة', 'Pending')}
        </StatusBadge>
        <StatusBadge variant="destructive" icon={CircleX}>
          {say('ملغي', 'Cancelled')}
        </StatusBadge>
        <StatusBadge variant="info" icon={Info}>
          {say('متأجل', 'Rescheduled')}
        </StatusBadge>
        <StatusBadge>{say('غير نشط', 'Inactive')}</StatusBadge>
        {(['lavender', 'mint', 'peach', 'sky', 'lime', 'rose'] as const).map(accent => (
          <StatusBadge key={accent} variant={accent}>
            {accent}
          </StatusBadge>
        ))}
      </div>
    </Card>
  );
}

/**
 * Shows whatever opens above the page: menu, popover, tooltip, confirmation, dialog and toasts.
 * `useConfirm` supplies a function that returns a promise, so the handlers can wait for the user's
 * reply.
 */
function Layers() {
  const say = useSay();
  const { t } = useLanguage();
  const confirm = useConfirm();
  // Held here and not in `SaleDialog`, because the button that opens the dialog sits in this
  // component. The dialog asks to be closed by calling `setOpen` through `onOpenChange`.
  const [open, setOpen] = useState(false);
  // One output line for several sources: the menu items write a fixed word such as `edit`, and
  // `ask` writes the result of the confirmation. The latest one replaces the one before.
  const [answer, setAnswer] = useState('');

  // Used by the delete item with `true` and by the confirm button with `false`. The wording is the
  // same in both cases, so any difference on screen comes from the `dangerous` flag alone.
  async function ask(dangerous: boolean) {
    const title = say('حذف المجموعة دي نهائياً؟', 'Delete this group for good?');
    const body = say('لا يمكن التراجع عن هذا الإجراء.', 'This cannot be undone.');
    // The output changes only after the promise settles; until then it keeps the previous answer.
    // `String` is needed because React draws a bare `true` or `false` as nothing, whereas the text
    // `false` is visible.
    setAnswer(String(await confirm({ title, body, dangerous })));
  }

  // The menu shows one item each in the selected, disabled and danger states. `SaleDialog` is
  // rendered whether or not it is open, so its own state outlives a closing.
  return (
    <Card title={say('الطبقات', 'Layers')}>
      <div className="actions">
        <Menu align="start" trigger={<Button>{say('قائمة', 'Menu')}</Button>}>
          <MenuLabel>{say('إجراءات المجموعة', 'Group actions')}</MenuLabel>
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
        <Button onClick={() => setOpen(true)}>{say('نافذة', 'Dialog')}</Button>
        <output>{answer}</output>
      </div>
      <div className="actions mt-4">
        <Button
          onClick={() => toast.success(say('تم إرسال الإشعارات لـ 24 طالب', 'Notices sent to 24 students'))}
        >
          {say('إشعار نجاح', 'Success toast')}
        </Button>
        <Button onClick={() => toast.error(t('errors.permission_denied'))}>
          {say('إشعار خطأ', 'Error toast')}
        </Button>
        <Button
          onClick={() => toast.warning(say('تم الإرسال لـ 18 من 24 طالب', 'Sent to 18 of 24 students'))}
        >
          {say('إشعار تنبيه', 'Warning toast')}
        </Button>
      </div>
      <SaleDialog open={open} onOpenChange={setOpen} />
    </Card>
  );
}

/**
 * A form dialog whose visibility belongs to the caller. Cancel and submit both end in
 * `onOpenChange(false)`, and submitting passes the entered values nowhere.
 */
function SaleDialog({ open, onOpenChange }: { open: boolean; onOpenChange: (open: boolean) => void }) {
  const say = useSay();
  const { t } = useLanguage();
  // These three values live in `SaleDialog`, outside the dialog content, and are not reset on
  // close. An amount typed before cancelling is still there when the dialog is opened again.
  const [amount, setAmount] = useState('');
  const [day, setDay] = useState('2026-10-12');
  const [phone, setPhone] = useState('');
  // The save button has type `submit` and no click handler, so it closes the dialog through
  // `onSubmit` on the content. The error under the amount is a constant that shows the error
  // style; it does not depend on what is typed.
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent onSubmit={() => onOpenChange(false)}>
        <DialogHeader>
          <DialogTitle>{say('تغيير شريحة العضوية', 'Change membership tier')}</DialogTitle>
          <DialogDescription>
            {say('المميزات بتتطبّق تلقائياً.', 'Perks apply automatically.')}
          </DialogDescription>
        </DialogHeader>
        <DialogBody>
          <FieldRow>
            <Field
              label={say('المبلغ (جنيه)', 'Amount (EGP)')}
              required
              error={say('اكتب المبلغ المدفوع.', 'Enter the amount paid.')}
            >
              <Input type="number" value={amount} onChange={setAmount} />
            </Field>
            <Field label={say('تاريخ الدفع', 'Payment date')}>
              <DateInput value={day} onChange={setDay} />
            </Field>
          </FieldRow>
          <Field label={say('هاتف ولي الأمر', 'Parent’s phone')}>
            <PhoneInput value={phone} onChange={setPhone} />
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

/**
 * Shows a table with filter pills and pagination working together: the pills narrow `STUDENTS`,
 * the hook cuts the result into pages, and the table draws only `paged`. Phone numbers are the row
 * keys, so they have to be unique.
 */
function Rows() {
  const say = useSay();
  const { t } = useLanguage();
  const [reachable, setReachable] = useState(false);
  // With `reachable` off, all 12 students pass. With it on, a null e-mail is falsy and drops out,
  // which leaves 8. The memo hands `usePagination` the same array until the filter changes;
  // `STUDENTS` is a module constant and needs no place in the dependencies.
  const found = useMemo(() => STUDENTS.filter(student => !reachable || student.email), [reachable]);
  // The 5 is the page size: 12 students fill pages of 5, 5 and 2, and the 8 with an e-mail fill 5
  // and 3. That makes a short last page visible under both filters.
  const { page, setPage, paged, total, pageSize } = usePagination(found, 5);
  return (
    <div className="grid gap-4 lg:col-span-2">
      <FilterPills>
        <FilterPill active={!reachable} onClick={() => setReachable(false)}>
          {t('common.all')}
        </FilterPill>
        <FilterPill active={reachable} onClick={() => setReachable(true)}>
          {say('ليهم إيميل', 'With e-mail')}
        </FilterPill>
      </FilterPills>
      <Table>
        <thead>
          <tr>
            <th>{t('common.name')}</th>
            <th>{t('common.phone')}</th>
            <th>{t('common.email')}</th>
            <th>{t('common.status')}</th>
            <th />
          </tr>
        </thead>
        <tbody>
          {paged.map(student => (
            <tr key={student.phone}>
              <td className="name">{say(student.ar, student.en)}</td>
              <td>
                <Ltr>{student.phone}</Ltr>
              </td>
              <td className="muted">
                <Ltr>{student.email}</Ltr>
              </td>
              <td>
                <StatusBadge variant="success">{t('common.active')}</StatusBadge>
              </td>
              <td className="tight">
                <Menu>
                  <MenuItem icon={Pencil} onSelect={() => {}}>
                    {t('common.edit')}
                  </MenuItem>
                </Menu>
              </td>
            </tr>
          ))}
        </tbody>
      </Table>
      <Pagination currentPage={page} totalItems={total} pageSize={pageSize} onPageChange={setPage} />
    </div>
  );
}

/**
 * Twelve made-up rows. Adding 10 to the index gives phone endings from 10 to 21, always two
 * digits, so the numbers are unique and equally long; more than 90 rows would break the length.
 * `index % 3` is 0 for indexes 0, 3, 6 and 9, so those four have no e-mail and the other eight
 * share one. `Rows` may stand above this constant because it reads it only when rendering.
 */
const STUDENTS = Array.from({ length: 12 }, (_, index) => ({
  ar: `يوسف عبد الرحمن ${index + 1}`,
  en: `Youssef Abdelrahman ${index + 1}`,
  phone: `+2010055501${index + 10}`,
  email: index % 3 ? 'shafei.family@example.com' : null,
}));

/**
 * Shows the empty, loading and error states, banners, skeletons, and the chart and print pieces.
 */
function States() {
  const say = useSay();
  // A fragment lets the four cards become separate cells of the surrounding grid; a wrapping div
  // would squeeze them into one. `ChartTooltip` gets `active` and a handmade payload, since no
  // chart is there to supply them. `print` is not imported, so it is the browser's global function
  // and opens the print dialog for the whole page.
  return (
    <>
      <Card>
        <EmptyState
          icon={GraduationCap}
          title={say('لسه مفيش طلاب', 'No students yet')}
          description={say('ضيف أول طالب عشان تبدأ', 'Add the first student to begin')}
          action={
            <Button variant="primary" icon={Plus}>
              {say('إضافة طالب', 'Add student')}
            </Button>
          }
        />
      </Card>
      <Card>
        <LoadingState />
      </Card>
      <Card title={say('الحالات', 'States')}>
        <div className="grid gap-2.5">
          <ErrorState message={say('فشل تحميل الطلاب', 'Failed to load students')} onRetry={() => {}} />
          <Banner tone="warning">{say('المجموعة كاملة العدد', 'Group is full')}</Banner>
          <Banner tone="info">{say('سيب الحقول فاضية', 'Leave the fields blank')}</Banner>
          <Skeleton width="60%" height={12} />
          <Skeleton width="85%" height={12} />
        </div>
      </Card>
      <Card title={say('الرسوم والطباعة', 'Charts and print')}>
        <div className="grid justify-items-start gap-4">
          <ChartTooltip
            active
            label="Jul 26"
            payload={[{ name: say('الطلاب', 'Students'), value: 46, color: 'var(--chart-1)' }]}
          />
          <Paper>
            <dl>
              <div>
                <dt>{say('الطالب', 'Student')}</dt>
                <dd>{say('فريدة نبيل حنا', 'Farida Nabil Hanna')}</dd>
              </div>
              <div>
                <dt>{say('المرجع', 'Reference')}</dt>
                <dd>
                  <Ltr>IP-7730418</Ltr>
                </dd>
              </div>
              <div className="total">
                <dt>{say('الإجمالي المدفوع', 'Total paid')}</dt>
                <dd>{say('900 جنيه', '900 EGP')}</dd>
              </div>
            </dl>
          </Paper>
          <Button icon={Printer} onClick={print}>
            {say('طباعة', 'Print')}
          </Button>
        </div>
      </Card>
    </>
  );
}

/**
 * The components in display order, each callable without props. `SaleDialog` stays out because it
 * needs `open` and `onOpenChange`, which `Layers` gives it.
 */
export const SAMPLES = [Header, Buttons, Fields, Choices, Badges, Layers, Rows, States];

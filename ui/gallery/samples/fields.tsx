/*
 * Shows the kit's input controls in working order, each wired to local React state through a value
 * and a change handler. Nothing typed here leaves the component that holds it: there is no submit
 * and no storage, so a remount brings back the starting values. Several controls deliberately
 * share one state value, which makes a change in one visible in the others. Some hints print the
 * raw stored value, so the difference between what a control displays and what it reports can be
 * seen. The student picker is also used by the sample dialog in the layers file.
 */
import { Clock, Mail } from 'lucide-react';
import { useState } from 'react';
import {
  Card,
  Checkbox,
  DateInput,
  DateTimeInput,
  DropZone,
  EmailInput,
  Field,
  FieldRow,
  FilterPills,
  Filters,
  Input,
  LinkInput,
  Ltr,
  NumberInput,
  PhoneInput,
  Radio,
  SearchField,
  SearchSelect,
  SecretInput,
  Select,
  Switch,
  SwitchRow,
  Tabs,
  Textarea,
  TimeInput,
} from '../../shell/kit/index.ts';

import { useSay } from './say.ts';

export function Fields() {
  const say = useSay();
  // useState reads its argument on the first render only, so this keeps the wording say returned
  // then, even if say later returns another one. Labels call say on every render and do follow it.
  // Three inputs share this value: the plain, the error and the disabled one, so typing in either
  // of the first two updates all three.
  const [name, setName] = useState(say('نورهان سامي', 'Nourhan Samy'));
  const [subject, setSubject] = useState('');
  const [day, setDay] = useState('2026-10-12');
  // The type includes null so that the field can hold no number at all, which is different from 0,
  // a valid amount under min={0}.
  const [amount, setAmount] = useState<number | null>(1250);
  // Held with its plus sign and country code. The field's hint prints this string as stored, next
  // to whatever form PhoneInput displays.
  const [phone, setPhone] = useState('+201005550142');
  const [email, setEmail] = useState('');
  const [notes, setNotes] = useState('');
  // The value is a fixed identifier kept in state, while the label goes through say. A choice
  // therefore survives a change of wording.
  const subjects = [
    { value: 'physics', label: say('الفيزياء', 'Physics') },
    { value: 'chemistry', label: say('الكيمياء', 'Chemistry') },
    { value: 'biology', label: say('الأحياء', 'Biology') },
  ];
  // FieldRow pairs related fields, and the notes field sits outside any row. The error text is
  // passed unconditionally, so that field keeps its error look whatever is typed. The disabled
  // input still receives setName, yet it changes only when another input sharing the state does.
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
            <NumberInput
              decimals={2}
              min={0}
              unit="egp"
              value={amount}
              onChange={setAmount}
              affix={say('جنيه', 'EGP')}
            />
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
            <EmailInput icon={Mail} value={email} onChange={setEmail} placeholder="name@example.com" />
          </Field>
        </FieldRow>
        <Field label={say('ملاحظات', 'Notes')} hint={say('للإدارة بس', 'For the office only')}>
          <Textarea
            value={notes}
            onChange={setNotes}
            maxLength={200}
            placeholder={say('ملاحظات داخلية للإدارة...', 'Notes for the office...')}
          />
        </Field>
      </div>
    </Card>
  );
}

export function Settings() {
  const say = useSay();
  // The starting 60 fits the limits set on the input: it lies between 15 and 240 and is a multiple
  // of the step of 5. The hint prints String(lead), so the number in state can be compared with
  // the text being typed.
  const [lead, setLead] = useState<number | null>(60);
  const [time, setTime] = useState('16:00');
  // A local date and time without zone or offset, in the form YYYY-MM-DDTHH:mm. The hint below
  // shows it unformatted, wrapped in Ltr so that Arabic text around it does not reorder its parts.
  const [closes, setCloses] = useState('2026-10-12T09:30');
  const [token, setToken] = useState('k3y-0f-the-gateway');
  const [link, setLink] = useState('https://meet.example/physics');
  // One boolean drives the switch row and both radios. Choosing the second radio calls
  // setOn(false), which also turns the switch off, and flipping the switch moves the radio mark.
  // The checks on and !on guarantee that exactly one radio is marked.
  const [on, setOn] = useState(true);
  // Keeps just the picked file's name; its contents are neither read nor stored. The name replaces
  // the drop prompt as the hint, and a later pick overwrites it.
  const [file, setFile] = useState('');
  return (
    <Card
      icon={Clock}
      tone="lavender"
      title={say('التذكير', 'Reminders')}
      description={say('بيوصل قبل الحصة', 'Sent before the lesson')}
    >
      <div className="form">
        <SwitchRow
          checked={on}
          onChange={setOn}
          label={say('ابعت تذكير', 'Send a reminder')}
          hint={say('لكل طلاب المجموعة', 'To the whole group')}
        />
        <div className="flex gap-6">
          <Radio name="when" checked={on} onChoose={() => setOn(true)} label={say('دايماً', 'Always')} />
          <Radio name="when" checked={!on} onChoose={() => setOn(false)} label={say('أبداً', 'Never')} />
        </div>
        <FieldRow>
          <Field label={say('المهلة', 'Lead time')} hint={String(lead)}>
            <NumberInput
              value={lead}
              onChange={setLead}
              held
              min={15}
              max={240}
              step={5}
              affix={say('دقيقة', 'minutes')}
            />
          </Field>
          <Field label={say('البداية', 'Start')}>
            <TimeInput value={time} onChange={setTime} />
          </Field>
        </FieldRow>
        <FieldRow>
          <Field label={say('يقفل في', 'Closes at')} hint={<Ltr>{closes}</Ltr>}>
            <DateTimeInput value={closes} onChange={setCloses} start="2026-10-16T17:00" />
          </Field>
          <Field label={say('المفتاح', 'Token')}>
            <SecretInput value={token} onChange={setToken} />
          </Field>
        </FieldRow>
        <Field label={say('اللينك', 'Link')}>
          <LinkInput value={link} onChange={setLink} />
        </Field>
        <DropZone
          accept=".csv"
          onPick={picked => setFile(picked.name)}
          label={say('اختار ملف', 'Choose a file')}
          hint={file || say('أو اسحبه هنا', 'or drop it here')}
        />
      </div>
    </Card>
  );
}

export function Choices() {
  const say = useSay();
  // Shared by the labelled checkbox and the labelled switch, so they move together. The unlabelled
  // controls beneath them have fixed values and empty handlers, which pins each in its state: off,
  // indeterminate or disabled.
  const [on, setOn] = useState(true);
  // The union ties this state to the tab ids, so an id missing here fails type checking when
  // setTab is passed. The tab body prints the id itself.
  const [tab, setTab] = useState<'details' | 'groups' | 'attendance'>('details');
  // The names must match the pill options and the lookup objects in labelOf and countOf, since
  // each is indexed by name. The sample counts add up: 21 active and 3 inactive make 24. Choosing
  // a pill filters nothing here.
  const [filter, setFilter] = useState<'all' | 'active' | 'inactive'>('all');
  const [teacher, setTeacher] = useState('');
  const [search, setSearch] = useState('');
  // Controls with no visible label carry an aria-label instead, which is what gives them a name
  // for screen readers. The as const on the pill options keeps their literal names, so labelOf and
  // countOf receive a known key rather than any string.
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
        <FilterPills
          options={['all', 'active', 'inactive'] as const}
          value={filter}
          onChange={setFilter}
          labelOf={name =>
            ({ all: say('الكل', 'All'), active: say('نشط', 'Active'), inactive: say('غير نشط', 'Inactive') })[
              name
            ]
          }
          countOf={name => ({ all: 24, active: 21, inactive: 3 })[name]}
        />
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
 * A searchable picker over a large generated list, with the choice kept in its own state. It takes
 * no props and reports nothing outward, so a component that embeds it cannot read the selected
 * student.
 */
export function StudentField() {
  const say = useSay();
  const [student, setStudent] = useState('');
  // Builds 5000 options, again on every render. Values are the index as a string, hence unique.
  // Index 42 is even and gets the second name plus 42, the hint +201005550042 after padding to
  // four digits, and group 1. Groups hold 500 each, so index 499 is still in group 1, 500 starts
  // group 2 and 4999 falls in group 10. Index 1 alone is disabled, near the top where it is easy
  // to find.
  const options = Array.from({ length: 5000 }, (_, index) => ({
    value: `${index}`,
    label: `${index % 2 ? say('أحمد مصطفى', 'Ahmed Mostafa') : say('فاطمة علي', 'Fatma Ali')} ${index}`,
    hint: `+20100555${String(index).padStart(4, '0')}`,
    group: `${say('الصف', 'Grade')} ${Math.floor(index / 500) + 1}`,
    disabled: index === 1,
  }));
  return (
    <Field label={say('الطالب', 'Student')}>
      <SearchSelect
        value={student}
        onChange={setStudent}
        options={options}
        placeholder={say('اختار الطالب', 'Choose a student')}
      />
    </Field>
  );
}

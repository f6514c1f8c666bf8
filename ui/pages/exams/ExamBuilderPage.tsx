/*
 * Loads one exam and shows it under a header with tabs for settings, questions and results. The
 * page keeps the loaded exam and hands down two ways to change it: `setQuestions` edits the
 * questions in place, `reload` fetches everything again. The settings form is created above both
 * the header and the tabs, because the header needs it to save open edits when publishing. Unsent
 * edits go out before each load, so the fetched exam doesn't replace them with older values.
 */
import { ChartColumn, Check, Link2, ListChecks, Lock, Send, Settings } from 'lucide-react';
import { useCallback, useState } from 'react';
import { useParams } from 'react-router-dom';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { type Drafts, useDrafts } from '../../shell/data/drafts.tsx';
import { useOperation } from '../../shell/data/operations.ts';
import { BackButton, Button, EmptyState, PageHeader, Tabs, useCopy } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import type { SetQuestions } from '../questions/index.ts';
import { ExamStatusBadge } from './badges.tsx';
import { ExamQuestionsTab } from './ExamQuestionsTab.tsx';
import { ExamSettingsTab, useExamSettings } from './ExamSettingsTab.tsx';
import { examLink, examTitle, type OpenExam } from './exam.ts';
import { ResultsTab } from './ResultsTab.tsx';
import { useEnding, usePublishing } from './status.ts';
import { UnfinishedWarning } from './UnfinishedWarning.tsx';

const TABS = [
  { id: 'settings', Icon: Settings },
  { id: 'questions', Icon: ListChecks },
  { id: 'results', Icon: ChartColumn },
] as const;

/** Also runs when the connection is back, and then first saves the edits that couldn't be saved. */
async function loadExam(id: string, drafts: Drafts): Promise<OpenExam | null> {
  // The order matters: the exam is read last, after the waiting edits were dealt with. Read
  // earlier, it could come back without them and overwrite them on the screen.
  await drafts.settled();
  await drafts.send(id);
  return api.exams.get(id);
}

export default function ExamBuilderPage() {
  const { id = '' } = useParams();
  const t = useVerticalT();
  const drafts = useDrafts();
  const loaded = useOperation(() => loadExam(id, drafts), [id, drafts]);
  const { data: exam, setData, reload } = loaded;
  // `change` gets the latest questions, not those of the last render, so edits made in quick
  // succession build on each other. While no exam is loaded, the undefined or null value stays as
  // it is.
  const setQuestions: SetQuestions = useCallback(
    change => setData(last => last && { ...last, questions: change(last.questions) }),
    [setData],
  );

  const back = <BackButton to="/exams" />;
  // Undefined means that the exam hasn't been loaded, null that there is none with this id. The
  // checks must stay apart, or a page still loading would say that the exam wasn't found.
  if (exam === undefined) return <Pending operation={loaded} back={back} />;
  if (!exam) return <EmptyState icon={PAGES.exams.icon} title={t('exams.not_found')} action={back} />;
  return <ExamBuilder exam={exam} setQuestions={setQuestions} reload={reload} />;
}

interface ExamBuilderProps {
  exam: OpenExam;
  setQuestions: SetQuestions;
  reload: () => Promise<void>;
}

function ExamBuilder({ exam, setQuestions, reload }: ExamBuilderProps) {
  const t = useVerticalT();
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('settings');
  // Called here and not inside the settings tab, so the form exists whichever tab is open.
  const settings = useExamSettings(exam, {
    isShown: tab === 'settings',
    // Lets the settings form bring its own tab to the front when another one is open.
    show: () => setTab('settings'),
    after: reload,
  });
  const tabs = TABS.map(({ id, Icon }) => ({
    id,
    label: (
      <>
        <Icon />
        {t(`exams.tab.${id}`)}
        {id === 'questions' && ` (${exam.questions.length})`}
      </>
    ),
  }));
  // The settings tab is only hidden, so it stays mounted while the others are open. The other two
  // are mounted when chosen and lose their local state when left.
  return (
    <>
      <ExamHeader exam={exam} settings={settings} reload={reload} />
      <Tabs value={tab} onChange={setTab} tabs={tabs}>
        {tab !== 'questions' && <UnfinishedWarning exam={exam} whenNone="hidden" />}
        <div hidden={tab !== 'settings'}>
          <ExamSettingsTab exam={exam} form={settings} />
        </div>
        {tab === 'questions' && <ExamQuestionsTab exam={exam} setQuestions={setQuestions} reload={reload} />}
        {tab === 'results' && <ResultsTab exam={exam} onReset={reload} />}
      </Tabs>
    </>
  );
}

interface ExamHeaderProps extends Pick<ExamBuilderProps, 'exam' | 'reload'> {
  settings: ReturnType<typeof useExamSettings>;
}

function ExamHeader({ exam, settings, reload }: ExamHeaderProps) {
  const t = useVerticalT();
  const { copied, copy } = useCopy({ copiedToast: t('exams.toast.link_copied') });
  // Gets `saveChanges` as well, so that settings edited but not yet saved can be stored as part of
  // publishing. Closing gets only the reload.
  const publish = usePublishing(reload, settings.saveChanges);
  const close = useEnding('close', reload);
  const { subjectName, groupName, branchName, teacherName, status } = exam;
  // A subject without a group stands for all its groups, and the subtitle says so. With neither,
  // the value is empty and is filtered out below, so no stray separator is left.
  const ofSubject = groupName ?? (subjectName && t('exams.col.all_groups'));
  const scope = [subjectName, ofSubject, branchName, teacherName].filter(Boolean);

  // The subtitle shows the link without its scheme to keep it short, while the button copies it
  // whole. Drafts can be published and published exams closed; with another status neither button
  // appears.
  return (
    <PageHeader
      icon={PAGES.exams.icon}
      tone={PAGES.exams.accent}
      title={
        <span className="flex flex-wrap items-center gap-x-3">
          <bdi>{examTitle(exam)}</bdi>
          <ExamStatusBadge status={status} />
        </span>
      }
      subtitle={
        <>
          <span className="block">{scope.join(' · ')}</span>
          <bdi dir="ltr" className="code text-xs">
            {examLink(exam).replace(/^\w+:\/\//, '')}
          </bdi>
        </>
      }
      actions={
        <>
          <BackButton to="/exams" />
          <Button icon={copied ? Check : Link2} onClick={() => copy(examLink(exam))}>
            {t(copied ? 'common.copied' : 'exams.actions.copy_link')}
          </Button>
          {status === 'draft' && (
            <Button variant="primary" icon={Send} busy={publish.busy} onClick={() => publish(exam)}>
              {t('exams.actions.publish')}
            </Button>
          )}
          {status === 'published' && (
            <Button icon={Lock} busy={close.busy} onClick={() => close(exam)}>
              {t('exams.actions.close')}
            </Button>
          )}
        </>
      }
    />
  );
}

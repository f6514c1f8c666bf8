import { Plus } from 'lucide-react';
import { Link, useNavigate } from 'react-router-dom';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDrafts } from '../../shell/data/drafts.tsx';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import { inLanguage } from '../../shell/display/bilingual.ts';
import { Button, Card, CardGrid, EmptyState, IconTile, PageHeader } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';

export default function QuestionBanksPage() {
  const { t, language } = useLanguage();
  const navigate = useNavigate();
  const { icon, accent } = PAGES.questionBanks;
  const drafts = useDrafts();
  const banks = useOperation(() => drafts.settled().then(() => api.questionBanks.list()), [drafts]);
  const create = useAction(() => api.questionBanks.create({ name: t('question_banks.new_default_name') }), {
    done: 'question_banks.created',
    after: ({ id }) => navigate(`/question-banks/${id}`),
  });

  const newBank = (
    <Button variant="primary" icon={Plus} busy={create.busy} onClick={() => create()}>
      {t('question_banks.add_btn')}
    </Button>
  );
  return (
    <>
      <PageHeader
        icon={icon}
        tone={accent}
        title={t('question_banks.page_title')}
        subtitle={t('question_banks.page_subtitle')}
        actions={newBank}
      />
      {!banks.data && <Pending operation={banks} />}
      {banks.data?.length === 0 && (
        <Card>
          <EmptyState
            icon={icon}
            title={t('question_banks.empty_title')}
            description={t('question_banks.empty_body')}
            action={newBank}
          />
        </Card>
      )}
      <CardGrid>
        {banks.data?.map(bank => (
          <Link
            key={bank.id}
            to={`/question-banks/${bank.id}`}
            className="card flex items-start gap-3 p-4 hover:border-line-strong"
          >
            <IconTile icon={icon} tone={accent} />
            <div className="min-w-0">
              <h2 className="lines font-semibold text-lg">
                <bdi>{inLanguage(language, bank.name, bank.nameAr) || t('question_banks.untitled')}</bdi>
              </h2>
              <p className="text-ink-3 text-sm">{bank.subjectName}</p>
              {bank.description && (
                <p className="mt-1 line-clamp-2 text-ink-2 text-sm">
                  <bdi>{bank.description}</bdi>
                </p>
              )}
            </div>
          </Link>
        ))}
      </CardGrid>
    </>
  );
}

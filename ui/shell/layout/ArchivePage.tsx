import { Archive, ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { useNavigate } from 'react-router-dom';
import { type TextKey, useVerticalT } from '../contexts/language.tsx';
import type { List } from '../data/list.ts';
import { Button, Card, EmptyState, Filters, PageHeader, Pagination, SearchField } from '../kit/index.ts';

/** The groups of texts that contain a text called `Name`. */
type Having<Name extends string, Key = TextKey> = Key extends `${infer Group}.${Name}` ? Group : never;

type TextName = 'back_btn' | 'item_label' | 'page_title' | 'empty';
type TextGroup = Having<'back_btn'> &
  Having<'item_label'> &
  Having<'page_title'> &
  Having<'page_subtitle'> &
  Having<'empty'>;

interface ArchivePageProps<T> {
  /** The group that contains all the page's texts, or the key of each text. */
  texts: TextGroup | (Record<TextName, TextKey> & { page_subtitle?: TextKey });
  backTo: string;
  list: List<T>;
  /** Null for an archive without a search. */
  searchPlaceholder?: TextKey | null;
  /** Selects beside the search. */
  filters?: ReactNode;
  /** The cards or the table of `list.paged`. */
  children: ReactNode;
}

export function ArchivePage<T>({
  texts,
  backTo,
  list,
  searchPlaceholder = 'archive.search_placeholder',
  filters,
  children,
}: ArchivePageProps<T>) {
  const t = useVerticalT();
  const navigate = useNavigate();
  const text = (name: TextName) => t(typeof texts === 'string' ? `${texts}.${name}` : texts[name]);
  const subtitle = typeof texts === 'string' ? (`${texts}.page_subtitle` as const) : texts.page_subtitle;
  return (
    <>
      <PageHeader
        icon={Archive}
        title={text('page_title')}
        subtitle={subtitle && t(subtitle)}
        actions={
          <Button icon={ArrowLeft} onClick={() => navigate(backTo)}>
            {text('back_btn')}
          </Button>
        }
      />
      {searchPlaceholder && (
        <Filters>
          <SearchField {...list.search} placeholder={t(searchPlaceholder)} />
          {filters}
        </Filters>
      )}
      {list.found.length > 0 ? (
        children
      ) : (
        <Card>
          <EmptyState icon={Archive} title={text('empty')} />
        </Card>
      )}
      <Pagination {...list.pager} itemLabel={text('item_label')} />
    </>
  );
}

/*
 * Lists the documents of a project by production rank and then by name, and offers a menu that
 * creates planning documents by hand. The documents, their frontmatter titles and the reload call
 * come from the parent; names and ranks are derived here, and no state is kept. The same entries
 * serve the context menu of the group and the plus button in its head. A new document is created
 * first, then the list is reloaded, and only then is the document opened.
 */
import { Plus } from 'lucide-react';
import { useMemo } from 'react';
import { useNavigate } from 'react-router';
import type { ProjectRecord } from '../../../common/project';
import { useTranslation } from '../../language';
import { ARTIFACT_LABEL_KEYS, fileBaseName, getDocumentDisplayName } from '../../stores';
import { ContextMenu, IconButton, Menu, type MenuEntry, RowsInSight, useToastStore } from '../../widgets';
import { createProjectDocument, openMarkdownDocument } from '../documentFiles';
import { DocumentGroup, FileRow } from './DocumentRow';
import { documentOrderRank } from './documentOrderRank';
import type { useProjectDocuments } from './useProjectDocuments';

/** The planning documents a user may begin by hand. Only a series has a bible. */
const OUTPUT_DOCUMENTS = Object.entries(ARTIFACT_LABEL_KEYS).filter(([path]) => path !== 'series-bible.md');

/** Of `.sidebar-row`. */
const ROW_HEIGHT = 32;

/**
 * Taken from the hook's own return type, so a change of shape there shows up here as a type error.
 */
type OutputDocumentsProps = { project: ProjectRecord } & Pick<
  ReturnType<typeof useProjectDocuments>,
  'documents' | 'titles' | 'isLoading' | 'reload'
>;

/** What the stages of a project have written, in the order of production, and the way to begin more by hand. */
export function OutputDocuments({ project, documents, titles, isLoading, reload }: OutputDocumentsProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  // The display name is worked out first, because the rank takes it as input. The path is the last
  // tie-breaker, so two documents with the same title keep a fixed order. Names are translated,
  // which is why t is a dependency.
  const rows = useMemo(
    () =>
      documents
        .map((document) => {
          const frontmatterTitle = titles[document.relativePath]?.title;
          const displayName = getDocumentDisplayName({ ...document, frontmatterTitle, translate: t });
          return { ...document, displayName, rank: documentOrderRank({ ...document, displayName }) };
        })
        .sort(
          (a, b) =>
            a.rank - b.rank ||
            compareNames(a.displayName, b.displayName) ||
            compareNames(a.relativePath, b.relativePath),
        ),
    [documents, titles, t],
  );

  async function create(relativePath: string, title: string) {
    const document = { projectId: project.id, relativePath, displayName: title, navigate };
    const { created, error } = await createProjectDocument({ ...document, title });
    // The error and the created flag are looked at separately: a message is shown whenever there
    // is one, but only a created file leads on to the reload and the opening.
    if (error) useToastStore.getState().addToast({ message: error });
    if (!created) return;
    await reload();
    await openMarkdownDocument(document);
  }

  // Names are compared in lower case, so a listed 'Topic.md' disables the entry for 'topic.md'.
  const taken = new Set(rows.map(({ relativePath }) => fileBaseName(relativePath).toLowerCase()));
  const entries: MenuEntry[] = [
    { heading: t('documents.contextMenu.createOutput') },
    'separator',
    ...OUTPUT_DOCUMENTS.map(([path, labelKey]) => ({
      label: t(labelKey),
      disabled: taken.has(path),
      hint: taken.has(path) ? t('documents.contextMenu.alreadyExists') : undefined,
      onSelect: () => void create(path, t(labelKey)),
    })),
  ];

  return (
    <ContextMenu entries={entries}>
      <div>
        <DocumentGroup
          title={t('documents.group.outputs')}
          action={
            <Menu
              align="end"
              entries={entries}
              trigger={
                <IconButton label={t('documents.contextMenu.createOutput')}>
                  <Plus size={14} />
                </IconButton>
              }
            />
          }
        >
          <RowsInSight rows={rows} keyOf={({ relativePath }) => relativePath} height={ROW_HEIGHT}>
            {({ relativePath, displayName, updatedAt }) => (
              <FileRow project={project} path={relativePath} name={displayName} time={updatedAt} />
            )}
          </RowsInSight>
          {rows.length === 0 && (isLoading ? <Placeholders /> : <Empty />)}
        </DocumentGroup>
      </div>
    </ContextMenu>
  );
}

/**
 * Built once for the module, since making a collator costs far more than using it. Names sort by
 * Chinese collation whatever the language of the interface.
 */
const compareNames = new Intl.Collator('zh-CN').compare;

function Empty() {
  const { t } = useTranslation();
  return <p className="project-documents__note">{t('documents.empty')}</p>;
}

/**
 * Bars of uneven width stand in for names during the first load. Each width is also the React key,
 * so the numbers must stay distinct.
 */
function Placeholders() {
  const { t } = useTranslation();
  return (
    <div role="status" aria-label={t('documents.loading')}>
      {[62, 48, 70, 54, 40, 58].map((width) => (
        <span key={width} className="project-documents__placeholder" style={{ width: `${width}%` }} />
      ))}
    </div>
  );
}

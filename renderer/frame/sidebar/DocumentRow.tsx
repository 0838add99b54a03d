/*
 * Draws the rows of the sidebar's document lists and the headings above them. FileRow ties a row
 * to a file: a click hands the path to the opener that fits its ending, and a failure becomes a
 * toast. It draws itself through DocumentRow, which knows nothing of reading files: it takes its
 * click handler from outside and asks the stores whether its document is open or has unsaved text.
 */
import type { ReactNode } from 'react';
import { useMatch, useNavigate } from 'react-router';
import type { ProjectRecord } from '../../../common/project';
import { useTranslation } from '../../language';
import {
  formatDocumentTime,
  lastModifiedTooltip,
  PROJECT_ROUTE_PATTERNS,
  textKey,
  useProjectStore,
  useUnsavedTexts,
} from '../../stores';
import { Tooltip, UnsavedMark, useToastStore } from '../../widgets';
import { openJsonDocument, openMarkdownDocument } from '../documentFiles';

/** Documents of one kind, under their name. */
export function DocumentGroup(props: { title: string; action?: ReactNode; children: ReactNode }) {
  return (
    <div className="project-documents__group">
      <div className="project-documents__title">
        <h3>{props.title}</h3>
        {props.action}
      </div>
      {props.children}
    </div>
  );
}

/** A document that a click reads and opens. */
export function FileRow(props: { project: ProjectRecord; path: string; name: string; time?: string }) {
  const { project, path, name, time } = props;
  const { t } = useTranslation();
  const navigate = useNavigate();
  async function open() {
    // The match is case-sensitive: a path that ends in '.json' goes to the JSON opener, and
    // everything else is opened as Markdown.
    const openDocument = path.endsWith('.json') ? openJsonDocument : openMarkdownDocument;
    const document = { projectId: project.id, relativePath: path, displayName: name, navigate };
    if (!(await openDocument(document))) {
      useToastStore.getState().addToast({ message: t('common.loadFailed') });
    }
  }
  return (
    <DocumentRow
      path={path}
      name={name}
      hint={lastModifiedTooltip(path, time)}
      aside={time && formatDocumentTime(time)}
      onOpen={() => void open()}
    />
  );
}

interface DocumentRowProps {
  path: string;
  name: string;
  hint: string;
  aside?: string;
  onOpen: () => void;
}

export function DocumentRow({ path, name, hint, aside, onOpen }: DocumentRowProps) {
  // The file stays open under the other pages, which have marks of their own.
  const isOnFilePage = useMatch(PROJECT_ROUTE_PATTERNS.file) !== null;
  // A file of an episode can have the same relative path as one of the project itself, so an
  // opened file with an episodeId does not mark this row.
  const isOpened = useProjectStore(({ openedFile }) => openedFile?.path === path && !openedFile.episodeId);
  const projectId = useProjectStore(({ activeProject }) => activeProject?.id ?? '');
  // The selector returns a boolean, so a row is redrawn when its own answer flips and not at every
  // change of the key list.
  const isUnsaved = useUnsavedTexts(({ keys }) => keys.includes(textKey({ projectId, path })));
  return (
    <Tooltip text={hint}>
      <button
        type="button"
        className="sidebar-row"
        aria-current={(isOnFilePage && isOpened) || undefined}
        onClick={onOpen}
      >
        <span className="sidebar-row__name">{name}</span>
        {isUnsaved && <UnsavedMark />}
        {aside && <span className="sidebar-row__aside">{aside}</span>}
      </button>
    </Tooltip>
  );
}

import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { messageOf } from '../../../common/errors';
import { type MarkdownDocumentList, type ProjectRecord, projectFile } from '../../../common/project';
import { useTranslation } from '../../language';
import {
  artifactLabelOfPath,
  invalidateMarkdownDocumentCache,
  latestOnly,
  listProjectDocuments,
  readFrontmatterTitle,
  unsavedWithoutFile,
  useUnsavedTexts,
} from '../../stores';

const NO_DOCUMENTS: MarkdownDocumentList = { documents: [], fileTimestamps: {} };
/** Agents write in bursts; the list follows when they pause. */
const QUIET_MS = 600;
const TITLES_PER_PASS = 50;
const TITLE_READERS = 4;

interface ReadTitle {
  /** Of the document it was read from. */
  updatedAt: string;
  title?: string;
}

/** The documents of a project with their titles, kept up to date; while `isShown` is false nothing is asked. */
export function useProjectDocuments(project: ProjectRecord, isShown: boolean) {
  const { t } = useTranslation();
  const projectId = project.id;
  const [list, setList] = useState(NO_DOCUMENTS);
  const [isLoading, setLoading] = useState(true);
  const [error, setError] = useState('');
  const [beginLoad] = useState(latestOnly);

  const load = useCallback(async () => {
    const isLatest = beginLoad();
    setLoading(true);
    let next = NO_DOCUMENTS;
    let failure = '';
    try {
      next = await listProjectDocuments(projectId);
    } catch (cause) {
      failure = messageOf(cause, t('common.loadFailed'));
    }
    if (!isLatest()) return;
    setList(next);
    setError(failure);
    setLoading(false);
  }, [projectId, beginLoad, t]);

  const reload = useCallback(() => {
    invalidateMarkdownDocumentCache(projectId);
    return load();
  }, [projectId, load]);

  // A new record may stand for a changed project, even under the same id.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    void load();
    return () => void beginLoad();
  }, [load, project]);

  useChangedDocuments(projectId, isShown, reload);
  const titles = useDocumentTitles(projectId, isShown ? list.documents : NO_DOCUMENTS.documents);
  const unsaved = useUnsavedTexts(({ keys }) => keys);
  const documents = useMemo(
    () => [...list.documents, ...unsavedWithoutFile(projectId, unsaved, list)],
    [projectId, unsaved, list],
  );
  return { ...list, documents, titles, isLoading, error, reload };
}

/** Reloads once the documents have stopped changing; what changes unseen is caught up with when shown again. */
function useChangedDocuments(projectId: string, isShown: boolean, reload: () => void): void {
  const isDue = useRef(false);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const refresh = () => {
      isDue.current = false;
      reload();
    };
    if (isShown && isDue.current) refresh();
    const stop = appBridge.file.onFileChanged(['documents'], (change) => {
      if (change.projectId !== projectId) return;
      invalidateMarkdownDocumentCache(projectId);
      isDue.current = true;
      clearTimeout(timer);
      if (isShown) timer = setTimeout(refresh, QUIET_MS);
    });
    return () => {
      stop();
      clearTimeout(timer);
    };
  }, [projectId, isShown, reload]);
}

/** The titles that documents give themselves. Planning documents have fixed names and are not read for one. */
function useDocumentTitles(projectId: string, documents: MarkdownDocumentList['documents']) {
  const [titles, setTitles] = useState<Record<string, ReadTitle>>({});
  useEffect(() => {
    const unread = documents
      .filter(({ relativePath, updatedAt }) => titles[relativePath]?.updatedAt !== updatedAt)
      .filter(({ relativePath }) => !artifactLabelOfPath(relativePath))
      // Each pass sorts the list anew, so that a long one takes larger passes as it goes.
      .slice(0, Math.max(TITLES_PER_PASS, Object.keys(titles).length));
    if (unread.length === 0) return;
    const cancel = new AbortController();
    void readTitles(projectId, unread, cancel.signal).then((read) => {
      if (!cancel.signal.aborted) setTitles((known) => ({ ...known, ...read }));
    });
    return () => cancel.abort();
  }, [projectId, documents, titles]);
  return titles;
}

async function readTitles(
  projectId: string,
  documents: MarkdownDocumentList['documents'],
  signal: AbortSignal,
): Promise<Record<string, ReadTitle>> {
  const read: Record<string, ReadTitle> = {};
  const waiting = [...documents];
  const work = async () => {
    for (let next = waiting.shift(); next && !signal.aborted; next = waiting.shift()) {
      const { relativePath: path, updatedAt } = next;
      const answer = await appBridge.file.readFile(projectFile(projectId, path)).catch(() => undefined);
      read[path] = {
        updatedAt,
        title: answer?.success ? readFrontmatterTitle(answer.data.content) : undefined,
      };
    }
  };
  await Promise.all(Array.from({ length: TITLE_READERS }, work));
  return read;
}

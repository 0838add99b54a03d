/*
 * Lists the threads by project, with search, sorting, keyboard movement and the cleanup of
 * projects that are gone. Threads from the memory store are filtered, sorted and grouped, then
 * flattened into one list in which project rows and thread rows alternate by group. Two marks run
 * through that list: the active row, kept here for the keyboard, and the selected thread, kept in
 * the store. Cleanup state is held by the list and handed down to the project rows.
 */
import { Folder, RefreshCw, Terminal, Trash2 } from 'lucide-react';
import { type KeyboardEvent, useDeferredValue, useEffect, useMemo, useRef, useState } from 'react';
import type { StageThreadEntry } from '../../../bridge';
import { useTranslation } from '../../language';
import { formatProjectDate, useMemoryStore, useProjectStore } from '../../stores';
import { Badge, Button, IconButton, Notice, RowsInSight, SearchField, Spinner } from '../../widgets';
import { CleanupDialog } from '../CleanupDialog';
import { groupThreadsByProject, type ThreadRow, toThreadRows } from './groupThreads';
import { deriveThreadTitle, shortKey, threadProjectKey } from './threadTitles';

const ROW_HEIGHT = 30;

/** Of what is remembered of a project that is gone. */
interface Cleanup {
  /**
   * Gone once the cleanup ends, since the entry is then replaced as a whole.
   */
  isRunning?: boolean;
  /** Why the last one has failed. */
  problem?: string;
}

/** The threads of all projects. Up and down move through them, Enter opens one. */
export function ThreadList({ onRefresh }: { onRefresh: () => Promise<void> }) {
  const { t } = useTranslation();
  const { sessionThreads, sessionThreadsLoading, threadSearchQuery, threadSortBy } = useMemoryStore();
  const { selectedSessionThreadId, showRawSql } = useMemoryStore();
  const { selectSessionThread, setThreadSearch, setThreadSort, toggleRawSql } = useMemoryStore();
  const projects = useProjectStore((state) => state.projectList);
  const [isRefreshing, setRefreshing] = useState(false);
  // A key and not a place, so that the mark stays on its thread when sorting or new data moves the
  // rows.
  const [activeKey, setActiveKey] = useState<string>();
  // Typing stays quick, as the field shows the new text at once while the filtering may lag behind
  // it.
  const search = useDeferredValue(threadSearchQuery);
  // Not in the rows, which come and go as the list scrolls.
  const [cleanups, setCleanups] = useState<Readonly<Record<string, Cleanup>>>({});

  // Names for project keys, used both for showing and for searching.
  const topics = useMemo(() => {
    const elsewhere = sessionThreads.flatMap(({ resourceId, projectTopic }) =>
      projectTopic ? [[threadProjectKey(resourceId), projectTopic] as const] : [],
    );
    // Later entries win in a Map, so a name from the project list replaces one noted on a thread.
    // The noted one serves for projects that the list does not have.
    return new Map([...elsewhere, ...projects.map(({ id, topic }) => [id, topic] as const)]);
  }, [projects, sessionThreads]);
  const rows = useMemo(() => {
    // Without a topic the key itself is the name, so the search can still find it.
    const nameOf = (project: string) => topics.get(project) ?? project;
    return toThreadRows(groupThreadsByProject(sessionThreads, { search, sort: threadSortBy, nameOf }));
  }, [sessionThreads, search, threadSortBy, topics]);

  async function cleanUp(project: string): Promise<void> {
    // Builds on the latest state, as cleanups of several projects may run at once and must not
    // wipe out each other's entries.
    const note = (cleanup: Cleanup) => setCleanups((all) => ({ ...all, [project]: cleanup }));
    note({ isRunning: true });
    // The second note is made after the deletion has ended. It drops isRunning, and leaves the
    // problem undefined when none is returned.
    note({ problem: await useMemoryStore.getState().deleteProject(project) });
  }

  // Also -1 when the search has hidden the active row.
  const activePlace = activeKey ? rows.findIndex(({ key }) => key === activeKey) : -1;

  const has = (wanted?: string | null) => rows.some(({ key }) => key === wanted);
  // The active row comes first, then the selected one, then the first thread of all. Rows not in
  // the list are passed over, or Tab would find no thread to stop at.
  const stopKey = [activeKey, selectedSessionThreadId].find(has) ?? rows.find((row) => 'thread' in row)?.key;

  // Sits on the element around search and list, so keys pressed in either one bubble up to it.
  function moveOn(event: KeyboardEvent<HTMLElement>): void {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) {
      event.preventDefault();
      const selected = rows.findIndex(({ key }) => key === selectedSessionThreadId);
      // With neither mark in the list, Down starts from -1 and so at the top, while Up finds no
      // row and does nothing.
      let to = (activePlace < 0 ? selected : activePlace) + step;
      // Project rows are stepped over. In project, A, B, project, C, going down from B at 2 meets
      // the project at 3 and lands on C at 4.
      while (rows[to] && !('thread' in rows[to]!)) to += step;
      // Past either end there is no row, so the mark stays where it was and does not wrap around.
      if (rows[to]) setActiveKey(rows[to]!.key);
    } else if (event.key === 'Enter' && activeKey && activePlace >= 0 && !event.nativeEvent.isComposing) {
      // A focused button is pressed by Enter itself. Without this, Enter on the sort button would
      // open the active thread instead, and the default action would be stopped.
      if (event.target instanceof HTMLButtonElement) return;
      event.preventDefault();
      // Only thread rows become active, and their key is the thread's id. The composing test above
      // leaves alone an Enter that merely confirms input-method text.
      selectSessionThread(activeKey);
    }
  }

  // The button names the present order, while its title and its click are about the other one.
  const other = threadSortBy === 'date' ? 'count' : 'date';
  const sorts = {
    date: t('settings.memory.session.sortByDate'),
    count: t('settings.memory.session.sortByCount'),
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys work in the search and in the list
    <div className="session-viewer__threads" onKeyDown={moveOn}>
      <div className="session-viewer__search">
        <SearchField
          label={t('settings.memory.session.searchPlaceholder')}
          value={threadSearchQuery}
          onChange={(text) => {
            setThreadSearch(text);
            // The list follows a moment later: until then Enter must not open what the search hides.
            setActiveKey(undefined);
          }}
        />
        <div>
          <Button tone="quiet" title={sorts[other]} onClick={() => setThreadSort(other)}>
            {threadSortBy === 'date' ? '↓' : '#'} {sorts[threadSortBy]}
          </Button>
          <IconButton
            label={t('common.refresh')}
            disabled={isRefreshing}
            onClick={() => {
              setRefreshing(true);
              // Runs after success and failure alike, so the button cannot stay disabled once the
              // loads have settled.
              void onRefresh().finally(() => setRefreshing(false));
            }}
          >
            {isRefreshing ? <Spinner /> : <RefreshCw size={16} />}
          </IconButton>
        </div>
      </div>
      <nav className="session-rows" aria-label={t('settings.memory.session.threads')}>
        {rows.length === 0 ? (
          <p role="status">
            {t(sessionThreadsLoading ? 'common.loading' : 'settings.memory.session.noThreads')}
          </p>
        ) : (
          <RowsInSight
            rows={rows}
            keyOf={({ key }) => key}
            height={ROW_HEIGHT}
            active={activePlace < 0 ? undefined : activePlace}
          >
            {(row, position) =>
              'thread' in row ? (
                <ThreadOption
                  thread={row.thread}
                  isSelected={row.key === selectedSessionThreadId}
                  isActive={row.key === activeKey}
                  isStop={row.key === stopKey}
                  onOpen={() => {
                    // A click moves the keyboard's mark, too, so the arrow keys go on from the row
                    // just opened.
                    setActiveKey(row.key);
                    selectSessionThread(row.key);
                  }}
                />
              ) : (
                <ProjectRow
                  {...row}
                  topic={topics.get(row.project)}
                  isFirst={position === 0}
                  cleanup={cleanups[row.project]}
                  onCleanUp={() => void cleanUp(row.project)}
                />
              )
            }
          </RowsInSight>
        )}
      </nav>
      <div className="session-viewer__foot">
        <Button tone="quiet" aria-expanded={showRawSql} onClick={toggleRawSql}>
          <Terminal size={16} />
          {t('settings.memory.session.rawSql')}
        </Button>
      </div>
    </div>
  );
}

/**
 * One thread as a button. It holds no state; the list decides whether it is selected, active or
 * the Tab stop. A message count of 0 is left blank.
 */
function ThreadOption(props: {
  thread: StageThreadEntry;
  isSelected: boolean;
  isActive: boolean;
  /** The Tab key stops at one of them, and the arrow keys go on from there. */
  isStop: boolean;
  onOpen: () => void;
}) {
  const { t, language } = useTranslation();
  const { thread, isSelected, isActive, isStop, onOpen } = props;
  const button = useRef<HTMLButtonElement>(null);
  const day = (date: string) => formatProjectDate(date, language) || '—';
  // A thread without a title is named by the day it was made, or by a dash when that gives no
  // text.
  const title =
    deriveThreadTitle(thread) ?? t('settings.memory.session.untitled', { time: day(thread.createdAt) });
  // Runs when the row becomes active and when an active row is mounted. "nearest" does not scroll
  // if the row is already in view.
  useEffect(() => {
    if (!isActive) return;
    button.current?.scrollIntoView({ block: 'nearest' });
    // While the user types in the search the focus stays there.
    if (document.activeElement?.matches('.session-thread')) button.current?.focus();
  }, [isActive]);
  return (
    <button
      ref={button}
      type="button"
      className="session-thread"
      tabIndex={isStop ? 0 : -1}
      aria-current={isSelected}
      data-active={isActive || undefined}
      title={title}
      onClick={onOpen}
    >
      <span className="tl-one-line">{title}</span>
      <span className="tl-figures">{thread.messageCount || ''}</span>
      <span>{day(thread.updatedAt)}</span>
    </button>
  );
}

/** Of a project that is gone what is remembered can go, too. */
function ProjectRow(
  props: Extract<ThreadRow, { project: string }> & {
    /**
     * Missing when neither the project list nor a thread names the project; a short form of the
     * key is shown then.
     */
    topic?: string;
    isFirst: boolean;
    /**
     * Comes from the list, so a running cleanup or its problem outlasts this row being unmounted.
     */
    cleanup?: Cleanup;
    onCleanUp: () => void;
  },
) {
  const { t } = useTranslation();
  const { project, count, topic, isFirst, onCleanUp } = props;
  const { isRunning = false, problem } = props.cleanup ?? {};
  // Until the ids are known no project counts as gone. Without that test an empty list would put
  // the delete button on all of them.
  const isOrphan = useMemoryStore(
    ({ areProjectIdsKnown, projectIds }) => areProjectIdsKnown && !projectIds.includes(project),
  );
  // Deleting takes two steps: the bin opens the dialog, and its confirmation calls onCleanUp. The
  // bin is disabled while the dialog is open or the cleanup runs.
  const [isAsking, setAsking] = useState(false);
  const text = (key: string, values?: Record<string, string>) => t(`settings.memory.session.${key}`, values);

  // For a project that is gone, badge and bin take the place of the thread count. A problem stays
  // below until the next cleanup starts.
  return (
    <div className="session-project" data-first={isFirst || undefined}>
      <div className="session-group" title={isOrphan ? `${text('orphanHint')} · ${project}` : project}>
        <Folder size={14} />
        <span className="tl-one-line">{topic ?? shortKey(project)}</span>
        {isOrphan ? (
          <>
            <Badge>{text('orphanBadge')}</Badge>
            <IconButton
              label={text(isRunning ? 'cleanupOrphanRunning' : 'cleanupOrphan')}
              disabled={isRunning || isAsking}
              onClick={() => setAsking(true)}
            >
              {isRunning ? <Spinner /> : <Trash2 size={14} />}
            </IconButton>
          </>
        ) : (
          <span className="tl-figures">{count}</span>
        )}
      </div>
      {problem && (
        <Notice tone="danger">
          <span>{problem}</span>
        </Notice>
      )}
      {isAsking && (
        <CleanupDialog action={text('cleanupOrphan')} onClose={() => setAsking(false)} onConfirm={onCleanUp}>
          <p className="tl-dialog__text">{text('cleanupOrphanConfirm', { projectId: project })}</p>
        </CleanupDialog>
      )}
    </div>
  );
}

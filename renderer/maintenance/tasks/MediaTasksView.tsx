/*
 * Lists the media tasks of the store in a table with filters and pages. The store's tasks pass
 * through the filters into shown, and one page of that goes to the table as rows. Filters, project
 * scope, page and the open task are local state, and a new filter or scope goes back to the first
 * page. The queue is loaded and subscribed to again whenever the project in scope changes.
 */
import { useEffect, useMemo, useState } from 'react';
import { useLocation } from 'react-router';
import { GENERATION_KINDS } from '../../../common/generation/kinds';
import type { MediaTaskItem, MediaTaskSource, MediaTaskStatus } from '../../../common/tasks';
import { useTranslation } from '../../language';
import { useMediaTaskStore, useProjectStore } from '../../stores';
import { Button, EmptyState, RefreshIcon, Select, Spinner, TableGridIcon } from '../../widgets';
import { Pager } from '../Pager';
import { MediaTaskRow } from './MediaTaskRow';
import './MediaTasksView.css';

const MEDIA_TASKS_PAGE_SIZE = 30;
const MEDIA_TASK_STATUSES: MediaTaskStatus[] = ['queued', 'generating', 'completed', 'failed'];
const MEDIA_TASK_SOURCES: MediaTaskSource[] = ['canvas', 'tool', 'agent'];
/**
 * The render type is added by hand to the keys of GENERATION_KINDS. Each value is compared with a
 * task's queueType and also ends a translation key under mediaTasks.type.
 */
const MEDIA_TASK_TYPES = [...Object.keys(GENERATION_KINDS), 'zeravuraru-render'];
const COLUMNS = [
  'status',
  'label',
  'project',
  'node',
  'type',
  'source',
  'created',
  'duration',
  'actions',
] as const;

/**
 * An empty string means no restriction: the tests in shown skip it, and the first option of each
 * filter carries it as its value.
 */
const ALL = { status: '', type: '', source: '' };

/** Every paid job: what has become of it, and what can be done about it. */
export function MediaTasksView() {
  const { t } = useTranslation();
  // The view itself calls only allTasks for its list; tasks and historyTasks are taken to make the
  // memo below run again when either changes.
  const { tasks, historyTasks, allTasks, loadQueue, subscribe } = useMediaTaskStore();
  const activeProject = useProjectStore((state) => state.activeProject);
  const [filters, setFilters] = useState(ALL);
  const location = useLocation();
  const [isOneProject, setOneProject] = useState(true);
  const [page, setPage] = useState(0);
  // One id, so at most one row is open. It outlasts a change of page or filter, and the task is
  // open again when it comes back into view.
  const [openId, setOpenId] = useState<string>();
  const [isRefreshing, setRefreshing] = useState(false);
  // Undefined both when all projects are chosen and when no project is active; in either case the
  // project test in shown lets every task pass.
  const projectId = isOneProject ? activeProject?.id : undefined;

  useEffect(() => {
    // A failed load is swallowed, and the table goes on showing what the store holds.
    void loadQueue(projectId).catch(() => undefined);
    // What subscribe returns serves as the cleanup of the effect, so the old subscription ends
    // before a new project starts its own.
    return subscribe();
  }, [projectId, loadQueue, subscribe]);

  // Whoever comes from a list of all tasks, or from a tool, looks for one that may be of any project or none.
  useEffect(() => {
    // The effect hangs on the whole location, so navigating here again with the flag resets the
    // view even if it is already on screen.
    if (!location.state?.showsAllProjects) return;
    setOneProject(false);
    setFilters(ALL);
    setPage(0);
  }, [location]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the store puts both lists together
  const shown = useMemo(
    () =>
      allTasks().filter(
        (task) =>
          (!projectId || task.projectId === projectId) &&
          (!filters.status || task.status === filters.status) &&
          (!filters.type || task.queueType === filters.type) &&
          (!filters.source || task.source === filters.source),
      ),
    [tasks, historyTasks, projectId, filters],
  );
  // Counted from 0: 61 tasks give ceil(61 / 30) - 1 = 2. An empty list would give -1, which
  // Math.max lifts to 0.
  const lastPage = Math.max(0, Math.ceil(shown.length / MEDIA_TASKS_PAGE_SIZE) - 1);
  // The list can shrink under a chosen page, as when tasks are deleted. With page at 2 and 60
  // tasks left, lastPage is 1 and page 1 is shown, not an empty table.
  const current = Math.min(page, lastPage);
  const rows = shown.slice(current * MEDIA_TASKS_PAGE_SIZE, (current + 1) * MEDIA_TASKS_PAGE_SIZE);

  function filter(change: Partial<typeof ALL>): void {
    setFilters({ ...filters, ...change });
    setPage(0);
  }

  // Since a rejection is caught before the await, the button is released after a failed load too.
  async function refresh(): Promise<void> {
    setRefreshing(true);
    await loadQueue(projectId).catch(() => undefined);
    setRefreshing(false);
  }

  // The keys match those of ALL, so a single loop can draw the three selects and build their
  // translation keys from the same word.
  const choices = { status: MEDIA_TASK_STATUSES, type: MEDIA_TASK_TYPES, source: MEDIA_TASK_SOURCES };
  return (
    <>
      <fieldset className="media-tasks__bar tl-bar" aria-label={t('mediaTasks.filters.label')}>
        {(['status', 'type', 'source'] as const).map((fact) => (
          <Select
            key={fact}
            value={filters[fact]}
            options={[
              { value: '', label: `${t(`mediaTasks.filters.${fact}`)}: ${t('mediaTasks.filters.all')}` },
              ...choices[fact].map((value) => ({ value, label: t(`mediaTasks.${fact}.${value}`) })),
            ]}
            onChange={(value) => filter({ [fact]: value })}
            label={t(`mediaTasks.filters.${fact}`)}
          />
        ))}
        <Select
          value={isOneProject ? 'current' : 'all'}
          options={[
            { value: 'current', label: activeProject?.topic ?? t('mediaTasks.filters.noActiveProject') },
            { value: 'all', label: t('mediaTasks.filters.projectAll') },
          ]}
          onChange={(scope) => {
            setOneProject(scope === 'current');
            setPage(0);
          }}
          label={t('mediaTasks.filters.project')}
        />
        <Button disabled={isRefreshing} onClick={() => void refresh()}>
          {isRefreshing ? <Spinner /> : <RefreshIcon />}
          {t(isRefreshing ? 'common.loading' : 'common.refresh')}
        </Button>
      </fieldset>
      {rows.length === 0 ? (
        <EmptyState icon={<TableGridIcon />} title={t('mediaTasks.empty')} />
      ) : (
        <Table rows={rows} openId={openId} onToggle={(id) => setOpenId(id === openId ? undefined : id)} />
      )}
      <Pager page={current} size={MEDIA_TASKS_PAGE_SIZE} total={shown.length} onChange={setPage} />
    </>
  );
}

/**
 * The task id as key ties a row's local state, such as a problem message or an open dialog, to its
 * task when others appear above it or vanish.
 */
function Table(props: { rows: MediaTaskItem[]; openId?: string; onToggle: (id: string) => void }) {
  const { t } = useTranslation();
  return (
    <table className="media-tasks tl-card">
      <thead>
        <tr>
          {COLUMNS.map((column) => (
            <th key={column} data-column={column}>
              {t(`mediaTasks.columns.${column}`)}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {props.rows.map((task) => (
          <MediaTaskRow
            key={task.id}
            task={task}
            isOpen={task.id === props.openId}
            onToggle={() => props.onToggle(task.id)}
          />
        ))}
      </tbody>
    </table>
  );
}

/*
 * Edits or creates a scheduled summary in a dialog. The fields are filled once from the task or
 * the defaults, live as one object while they are edited, and are turned into a stored
 * configuration on submit. Submitting checks the name, then the cron expression, and passes the
 * result to the store through the save hook, which also holds the one error text shown in the
 * footer. Categories and feeds come from the store and are loaded when the dialog opens; they fill
 * the list of choices and weed out ids that no longer exist.
 */
import { useEffect, useState } from 'react';
import type { IpcResult } from '../../../../bridge';
import {
  DEFAULT_SUMMARY_CRON,
  type InspirationSummaryConfig,
  type ScheduledTask,
  validateCronExpression,
} from '../../../../common/schedule';
import { useTranslation } from '../../../language';
import { useScheduledTaskStore } from '../../../stores';
import {
  Button,
  Checkbox,
  Dialog,
  Field,
  FieldGroup,
  Input,
  RowsInSight,
  Select,
  TextArea,
  TextField,
} from '../../../widgets';
import { useSave } from '../dialogs/useSave';
import { CronScheduleInput, explainCronCheck } from './CronScheduleInput';
import { RadioGroup } from './RadioGroup';
import './ScheduledSummaryTaskDialog.css';

interface ScheduledSummaryTaskDialogProps {
  /** The one to edit; without it a new one is made. */
  task?: ScheduledTask;
  /**
   * Used when there is no task; a task with an empty prompt keeps it empty.
   */
  defaultPrompt: string;
  /**
   * Lies under the task's own configuration as well, so a part that the task lacks is taken from
   * here.
   */
  defaultConfig: InspirationSummaryConfig;
  onClose: () => void;
  /** It is stored. */
  onSaved: () => void;
}

/** When a daily report is written, from which feeds, and how. */
export function ScheduledSummaryTaskDialog(props: ScheduledSummaryTaskDialogProps) {
  const { task, defaultPrompt, defaultConfig, onClose, onSaved } = props;
  const { t } = useTranslation();
  const { categories, feeds, loadInspirationOptions } = useScheduledTaskStore();
  // Computed on the first render and then kept, as both the starting values and the measure for
  // unsaved changes. The two are compared as JSON, so text typed and taken back counts as
  // unchanged, but ids in another order count as a change: unticking and ticking 3 in [3, 7] gives
  // [7, 3].
  const [initial] = useState(() => fieldsOf(task, defaultPrompt, defaultConfig));
  const [fields, setFields] = useState(initial);
  const { isSaving, error, setError, save } = useSave();
  // Category and feed ids are held side by side, so changing the scope back and forth loses
  // neither choice.
  const { name, cron, prompt, mode, categoryIds, feedIds, lookback, unit, enabled } = fields;
  // The void makes the effect return nothing; React would take a returned value for a cleanup
  // function.
  useEffect(() => void loadInspirationOptions(), [loadInspirationOptions]);

  // Spreads the fields of the current render, so values that change together must go into one
  // call: of two calls in one event the second would undo the first. An edit also removes the
  // error, which may no longer apply.
  function change(changed: Partial<typeof fields>) {
    setFields({ ...fields, ...changed });
    setError(undefined);
  }

  // Stops at the first problem, so one message is shown at a time and nothing is sent before both
  // checks pass.
  async function submit() {
    if (!name.trim()) return setError(t('scheduledTasks.errorNameRequired'));
    const problem = explainCronCheck(validateCronExpression(cron), t);
    if (problem) return setError(problem);
    // Just the ids of the chosen scope are stored, since spreading false adds nothing. The
    // lookback is at least 1: an empty field gives 0 and then 1, "-3" gives 1, and "24" stays 24.
    const config: InspirationSummaryConfig = {
      scope: {
        mode,
        ...(mode === 'categories' && { categoryIds: stillThere(categoryIds, categories) }),
        ...(mode === 'feeds' && { feedIds: stillThere(feedIds, feeds) }),
      },
      lookback: { value: Math.max(1, Number(lookback) || 0), unit },
    };
    // Name and cron lose their outer spaces; the prompt is kept exactly as typed.
    const stored = { name: name.trim(), cron: cron.trim(), prompt, config, enabled };
    // The dialog does not close itself after saving: that is left to the owner through onSaved.
    // When saving fails, the fields stay as they are for another try.
    if (await save(() => store(stored, task?.id), 'common.saveFailed')) onSaved();
  }

  // Keyed by the same words as the mode, so the list can be looked up directly; the entry for all
  // is empty because no list is drawn then.
  const scopes = { all: [], categories, feeds };
  const chosen = mode === 'categories' ? categoryIds : feedIds;
  return (
    <Dialog
      title={t(task ? 'scheduledTasks.editTask' : 'scheduledTasks.create')}
      width={560}
      mustAnswer={isSaving || JSON.stringify(fields) !== JSON.stringify(initial)}
      onClose={onClose}
      footer={
        <>
          {/* Beside the press that was refused: the field may be out of sight. */}
          {error && (
            <span className="task-dialog__error" role="alert">
              {error}
            </span>
          )}
          <Button disabled={isSaving} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button tone="primary" disabled={isSaving} onClick={submit}>
            {t(isSaving ? 'common.saving' : 'common.save')}
          </Button>
        </>
      }
    >
      <div className="task-dialog">
        <TextField
          label={t('scheduledTasks.name')}
          value={name}
          onChange={(text) => change({ name: text })}
        />
        <CronScheduleInput value={cron} onChange={(text) => change({ cron: text })} />
        <Field label={t('scheduledTasks.prompt')}>
          <TextArea rows={6} value={prompt} onChange={({ target }) => change({ prompt: target.value })} />
        </Field>
        <RadioGroup
          label={t('scheduledTasks.scope')}
          value={mode}
          options={[
            { value: 'all', label: t('scheduledTasks.scopeAll') },
            { value: 'categories', label: t('scheduledTasks.scopeCategories') },
            { value: 'feeds', label: t('scheduledTasks.scopeFeeds') },
          ]}
          onChange={(value) => change({ mode: value })}
        />
        {mode !== 'all' && (
          <div className="task-dialog__scope tl-well">
            {scopes[mode].length === 0 && <p>{t('common.noData')}</p>}
            <RowsInSight rows={scopes[mode]} keyOf={({ id }) => String(id)} height={28}>
              {({ id, title }) => (
                <Checkbox
                  label={title}
                  checked={chosen.includes(id)}
                  onChange={(isChosen) => {
                    // Works on the list of the current mode and the line below writes it back to
                    // that one. With [3, 7] chosen, ticking 9 gives [3, 7, 9] and unticking 3
                    // gives [7].
                    const ids = isChosen ? [...chosen, id] : chosen.filter((other) => other !== id);
                    change(mode === 'categories' ? { categoryIds: ids } : { feedIds: ids });
                  }}
                />
              )}
            </RowsInSight>
          </div>
        )}
        <FieldGroup label={t('scheduledTasks.lookback')}>
          <div className="task-dialog__lookback">
            <Input
              type="number"
              min={1}
              aria-label={t('scheduledTasks.lookback')}
              value={lookback}
              onChange={({ target }) => change({ lookback: target.value })}
            />
            <Select
              label={t('scheduledTasks.lookbackUnit')}
              value={unit}
              options={[
                { value: 'hours', label: t('scheduledTasks.hours') },
                { value: 'days', label: t('scheduledTasks.days') },
              ]}
              onChange={(value) => change({ unit: value })}
            />
          </div>
        </FieldGroup>
        <Checkbox
          label={t('scheduledTasks.enabled')}
          checked={enabled}
          onChange={(value) => change({ enabled: value })}
        />
      </div>
    </Dialog>
  );
}

function fieldsOf(task: ScheduledTask | undefined, prompt: string, config: InspirationSummaryConfig) {
  // The merge is shallow: a scope in the task replaces the default scope whole. A task with feeds
  // [4] therefore gets no category ids from the defaults. For a new task nothing is spread over
  // the defaults.
  const { scope, lookback } = { ...config, ...task?.config };
  return {
    name: task?.name ?? '',
    cron: task?.cron ?? DEFAULT_SUMMARY_CRON,
    prompt: task?.prompt ?? prompt,
    mode: scope.mode,
    categoryIds: scope.categoryIds ?? [],
    feedIds: scope.feedIds ?? [],
    // As it is typed.
    lookback: String(lookback.value),
    unit: lookback.unit,
    enabled: task?.enabled ?? true,
  };
}

/** What was deleted since could not be taken back here, and each run would fail on it. */
function stillThere(ids: number[], known: { id: number }[]): number[] {
  // An empty list may just mean that the options are not loaded, so the ids are then left alone
  // instead of being wiped. Otherwise ids [2, 5] against known 5 and 8 become [5].
  return known.length === 0 ? ids : ids.filter((id) => known.some((option) => option.id === id));
}

/**
 * Turns the store's boolean answer into the result type that the save hook is given, with the
 * reason read from the store afterwards.
 */
async function store(
  fields: Pick<ScheduledTask, 'name' | 'cron' | 'prompt' | 'config' | 'enabled'>,
  taskId?: string,
): Promise<IpcResult> {
  const { createTask, updateTask } = useScheduledTaskStore.getState();
  // The type is given at creation only; an update names the task by its id and sends the edited
  // fields.
  const isStored = taskId
    ? await updateTask({ taskId, ...fields })
    : await createTask({ type: 'inspiration-summary', ...fields });
  if (isStored) return { success: true };
  return { success: false, error: useScheduledTaskStore.getState().error ?? '' };
}

/*
 * Offers the finished breakdowns that can be imported, or a button to the tool if there are none.
 * The list is fetched from the run store when the card appears and again when the set of completed
 * tasks in the media task store changes. Choosing an entry hands the whole task to onImport, and
 * the parent does the import and shows its errors.
 */
import { useEffect, useState } from 'react';
import type { VudeziImportableTask } from '../../../../../common/breakdown';
import { formatMinutesSeconds } from '../../../../../common/text';
import { useTranslation } from '../../../../language';
import { useMediaTaskStore, useVudeziRunStore } from '../../../../stores';
import { Button, joinClassNames, Select } from '../../../../widgets';

interface ImportBriefCardProps {
  /** Beside a film, importing is the lesser way. */
  isCompact: boolean;
  onImport: (task: VudeziImportableTask) => Promise<void>;
  onOpenTool: () => void;
}

/** Takes over what an earlier breakdown has found. */
export function ImportBriefCard({ isCompact, onImport, onOpenTool }: ImportBriefCardProps) {
  const { t } = useTranslation();
  const text = (key: string) => t(`createProject.viralReplicate.${key}`);
  const [tasks, setTasks] = useState<readonly VudeziImportableTask[]>([]);
  const [chosen, setChosen] = useState('');

  // The tool's window may finish one while this card is in sight.
  const finished = useMediaTaskStore(({ tasks: all }) =>
    all
      .filter(({ queueType, status }) => queueType === 'video-vudezi' && status === 'completed')
      .map(({ id }) => id)
      .join(),
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: they tell when the list has changed
  useEffect(() => {
    // The ids are joined into one string because effects compare strings by value: going from "a"
    // to "a,b" fetches again, while a change in an unrelated task doesn't. The flag drops an
    // answer that arrives after unmounting or after a newer fetch has begun, which could otherwise
    // overwrite the newer list.
    let isCurrent = true;
    // A failed listing counts as an empty one, so the card falls back to the button for the tool.
    useVudeziRunStore
      .getState()
      .listImportable()
      .catch(() => [])
      .then((list) => isCurrent && setTasks(list));
    return () => {
      isCurrent = false;
    };
  }, [finished]);

  return (
    <>
      <div className="vudezi-or">{text('orDivider')}</div>
      <section className={joinClassNames('vudezi-import', isCompact && 'vudezi-import--compact')}>
        <div>
          <strong>{text('importVudeziBrief')}</strong>
          <span>{text(tasks.length > 0 ? 'importSectionHint' : 'importEmpty')}</span>
        </div>
        {tasks.length > 0 ? (
          <Select
            label={text('importVudeziBrief')}
            value={chosen}
            options={[
              { value: '', label: text('selectVudeziTask') },
              ...tasks.map(({ taskId, videoName, durationSec }) => ({
                value: taskId,
                label: `${videoName} · ${formatMinutesSeconds(durationSec)}`,
              })),
            ]}
            onChange={(taskId) => {
              setChosen(taskId);
              const task = tasks.find((other) => other.taskId === taskId);
              // The first entry has an empty value, which matches no task, so going back to it
              // imports nothing. The promise isn't awaited here: onImport has to deal with its own
              // failures.
              if (task) void onImport(task);
            }}
          />
        ) : (
          <Button onClick={onOpenTool}>{text('openVudeziTool')}</Button>
        )}
      </section>
    </>
  );
}

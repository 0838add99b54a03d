import { useEffect, useLayoutEffect, useState } from 'react';
import { messageOf } from '../../../common/errors';
import { type ProjectRecord, placeAtWork, placeKey } from '../../../common/project';
import { t } from '../../language';
import { useAgentStatus, useHiddenStagesStore, useProjectStore } from '../../stores';
import { followPipeline } from './followPipeline';

/** Follows a project's agents while shown, anew at each place; answers why its runs could not be read, if so. */
export function useFollowedPipeline(project: ProjectRecord): string {
  const { id, pipelineKind } = project;
  const place = placeKey(placeAtWork(project));
  const [error, setError] = useState('');
  useAgentStatus();
  // Before the browser draws, or what was hidden in the last project would be hidden here for a moment.
  useLayoutEffect(() => useHiddenStagesStore.getState().init(id), [id]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another episode shows its own runs
  useEffect(() => {
    return followPipeline(
      { id, pipelineKind },
      {
        onFailure(cause) {
          console.error('[PipelineBar] Runs not loaded:', cause);
          setError(messageOf(cause, t('pipeline.loadFailed')));
        },
        onStage: ({ stageId, labelKey }) =>
          useProjectStore.getState().setChatStageContext({ stageId, stageName: t(labelKey) }),
      },
    );
  }, [id, pipelineKind, place]);
  return error;
}

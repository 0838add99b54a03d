import { useCallback, useEffect, useState } from 'react';
import type { ProjectAsset } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { placeKey } from '../../../common/project';
import { listAssets, loadSeriesAnchorAssets, useDoneTasks } from '../../editors';
import { t } from '../../language';
import { useSubtitleRuns } from './useSubtitleRuns';

interface LibraryAssets {
  files: ProjectAsset[];
  /** The reference pictures of a series; nothing in other projects. */
  anchors: ProjectAsset[] | undefined;
}

/** The list that was shown last: a page that is opened again begins with it. */
let last: { place: string; assets: LibraryAssets } | undefined;

/** What a project or an episode holds. The list stays while it is read anew, and when it cannot be read for once. */
export function useLibraryAssets(projectId: string, episodeId: string | undefined, hasAnchors: boolean) {
  const place = `${placeKey({ projectId, episodeId })}/${hasAnchors}`;
  const [assets, setAssets] = useState(last?.place === place ? last.assets : undefined);
  const [failure, setFailure] = useState<string>();
  const [inTurn] = useState(lastInTurn);
  const reload = useCallback(
    () =>
      inTurn(async () => {
        try {
          const files = await listAssets(projectId, episodeId);
          const anchors = hasAnchors ? await loadSeriesAnchorAssets(projectId).catch(() => []) : undefined;
          last = { place, assets: { files, anchors } };
          setAssets(last.assets);
          setFailure(undefined);
        } catch (error) {
          setFailure(messageOf(error, t('assets.loadFailed')));
        }
      }),
    [place, projectId, episodeId, hasAnchors, inTurn],
  );

  const doneTasks = useDoneTasks(projectId);
  const subtitles = useSubtitleRuns(({ made }) => made);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is done may have made a file
  useEffect(() => void reload(), [reload, doneTasks, subtitles]);
  return { assets, failure, reload, forgetFailure: () => setFailure(undefined) };
}

/** Thousands of new files may ask for the list: while it is read, only the last wish waits. */
function lastInTurn(): (work: () => Promise<void>) => Promise<void> {
  let next: (() => Promise<void>) | undefined;
  let isAtWork = false;
  return async (work) => {
    next = work;
    if (isAtWork) return;
    isAtWork = true;
    while (next) {
      const now: () => Promise<void> = next;
      next = undefined;
      await now();
    }
    isAtWork = false;
  };
}

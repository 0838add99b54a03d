import { parseVudeziGoals } from '../../../common/breakdown';
import { textOf } from '../../../common/json';
import type { RunTaskHandler } from '../../tasks';
import type { VudeziAnswers } from './askModels';
import { runVudezi } from './runVudezi';
import type { UnfinishedRuns } from './unfinishedRuns';
import { toTaskResult } from './vudeziTaskResult';

/**
 * A breakdown in the background. After a restart, or in a retry, it goes on behind the last answer of the models.
 * `toUrl` gives the address under which windows load a local file.
 */
export function createVideoVudeziHandler(
  toUrl: (path: string) => string,
  unfinished: UnfinishedRuns,
): RunTaskHandler {
  return {
    type: 'video-vudezi',
    async run(args, _destDir, { taskId, signal, updateProgress, remembered, remember, wait }) {
      const videoPath = textOf(args.videoPath);
      if (!videoPath) throw new Error('videoPath is required for video-vudezi task');
      let told = 0;
      const wish = {
        videoPath,
        goals: parseVudeziGoals(args.goals),
        model: textOf(args.model)?.trim() || undefined,
      };
      const run = await runVudezi({
        ...wish,
        id: taskId,
        modelOf: typeof args.modelOf === 'string' ? args.modelOf : undefined,
        source: args.source === 'wizard' ? 'wizard' : 'tool',
        signal,
        onProgress({ progress }) {
          // Every piece of a streamed answer is an event, and every change is stored.
          if (progress !== told) updateProgress(progress);
          told = progress;
        },
        answers: remembered.answers as VudeziAnswers | undefined,
        remember: (answers) => remember({ answers }),
        wait,
      });
      await unfinished.keep(wish, run.answersToKeep);
      return toTaskResult(run, toUrl);
    },
  };
}

/*
 * Has a model write a brief from a finished report and accepts it only if it can be parsed. The
 * message of a failed parse goes into the second prompt; if that answer fails too, the caller gets
 * the last message as `fault`, not an exception.
 */
import type { VideoInfo } from '../../../common/analysis';
import { readWrittenBrief, type VudeziBrief } from '../../../common/breakdown';
import { messageOf } from '../../../common/errors';
import { getAgentDefinition } from '../../../common/instructions';
import type { AskModels } from './askModels';
import { buildBriefUserPrompt } from './prompts';

interface BriefMaterial {
  videoInfo: VideoInfo;
  videoName: string;
  reportMarkdown: string;
  limitations: readonly string[];
}

/** Turns a report into a brief. A faulty one is written once more; then the report has to do without. */
export async function writeBrief(
  { videoInfo, videoName, reportMarkdown, limitations }: BriefMaterial,
  ask: AskModels,
  onText: (text: string) => void,
): Promise<{ brief: VudeziBrief } | { fault: string }> {
  const { width, height, duration } = videoInfo;
  // Only the orientation counts for the ratio: 1080x1920 gives 9:16, while 1440x1080 and a square
  // both give 16:9.
  const source = {
    fileName: videoName,
    durationSec: duration,
    aspectRatio: width >= height ? '16:9' : '9:16',
    resolution: `${width}x${height}`,
  };
  const { defaultInstructions } = getAgentDefinition('video-vudezi-brief');
  let fault: string | undefined;
  for (const step of ['brief', 'brief again']) {
    const prompt = buildBriefUserPrompt(source, reportMarkdown, limitations, fault);
    // Outside the `try`: a failed or cancelled request is not repeated but reaches the caller.
    const answer = await ask.write(step, defaultInstructions, prompt, onText);
    try {
      return { brief: readWrittenBrief(answer, source) };
    } catch (error) {
      fault = messageOf(error);
    }
  }
  return { fault: fault ?? '' };
}

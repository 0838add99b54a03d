/*
 * Gives agents a tool that finds the beats and onsets of an audio file in a project. The call's
 * ids are resolved to a place first, then the project's layout is checked, the audio path resolved
 * and the analysis run. Failures come back as an answer with `success: false` instead of being
 * thrown.
 */
import { z } from 'zod';
import { messageOf } from '../../common/errors';
import { type AgentTool, defineTool } from '../../platform/agents';
import { analyzeAudioBeats } from '../analysis';
import { assertCanonicalCompositionMigrated, resolveAudioInputPath } from '../projects';
import { findComposition } from './context/findComposition';
import { TOOL_IDS } from './toolIds';

/** The answer goes along with each later step: hundredths of a second are finer than any frame. */
function inHundredths<Numbers extends object>(found: Numbers): Numbers {
  // JSON visits nested numbers too, so a beat at 12.34567 becomes 12.35 at any depth. Properties
  // that are undefined are lost on the way.
  const round = (_: string, value: unknown) => (typeof value === 'number' ? Number(value.toFixed(2)) : value);
  return JSON.parse(JSON.stringify(found, round)) as Numbers;
}

export function createAnalyzeAudioBeatsTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.analyzeAudioBeats,
    description: [
      '分析 BGM/音频节拍与 onset，返回 beats/onsets/bpm，结果会缓存到 assets/analysis/*.beats.json。',
      '',
      'short-drama / seriesMode=multi 项目需传 episodeId（与 zeravuraru_render 相同解析链）。',
      'audioPath 支持项目相对路径、asset:// 与 projectfile://。',
    ].join('\n'),
    requireApproval: false,
    inputSchema: z.object({
      projectId: z.string().min(1),
      episodeId: z.string().optional(),
      audioPath: z.string().min(1),
      forceRefresh: z.boolean().optional(),
    }),
    async execute({ audioPath, forceRefresh, ...call }, context) {
      try {
        const place = await findComposition(call, context);
        if (!place) return { success: false, message: `项目不存在: ${call.projectId}` };
        const { projectId, episodeId, workspaceRoot } = place;
        // Runs before the path is resolved and the analysis starts, so a project that is refused
        // here costs no work.
        await assertCanonicalCompositionMigrated(projectId, episodeId);
        const sound = await resolveAudioInputPath({ projectId, workspaceRoot, audioPath });
        const found = await analyzeAudioBeats({
          workspaceRoot,
          ...sound,
          forceRefresh,
          signal: context.abortSignal,
        });
        const { beats, bpm } = found;
        // Uses the figures before rounding.
        const message = `Beat analysis complete: ${beats.length} beats, BPM ${bpm.toFixed(1)}`;
        // The message comes last, so it wins over a field of that name in the result.
        return { success: true, ...inHundredths(found), message };
      } catch (error) {
        return { success: false, message: `Beat analysis failed: ${messageOf(error, 'Unknown error')}` };
      }
    },
  });
}

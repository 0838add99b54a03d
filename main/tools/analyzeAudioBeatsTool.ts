import { z } from 'zod';
import { messageOf } from '../../common/errors';
import { type AgentTool, defineTool } from '../../platform/agents';
import { analyzeAudioBeats } from '../analysis';
import { resolveZeravuraruToolContext } from '../compositions';
import { getProjectsDir } from '../folders';
import { assertCanonicalCompositionMigrated, readProjectById, resolveAudioInputPath } from '../projects';
import { TOOL_IDS } from './toolIds';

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
    async execute({ projectId, episodeId, audioPath, forceRefresh }, { abortSignal: signal }) {
      try {
        const project = await readProjectById(projectId);
        if (!project) return { success: false, message: `项目不存在: ${projectId}` };
        const place = resolveZeravuraruToolContext(project, projectId, getProjectsDir(), episodeId);
        const { workspaceRoot } = place;
        await assertCanonicalCompositionMigrated(projectId, place.episodeId);
        const sound = await resolveAudioInputPath({ projectId, workspaceRoot, audioPath });
        const found = await analyzeAudioBeats({ workspaceRoot, ...sound, forceRefresh, signal });
        const { beats, bpm } = found;
        const message = `Beat analysis complete: ${beats.length} beats, BPM ${bpm.toFixed(1)}`;
        return { success: true, ...found, message };
      } catch (error) {
        return { success: false, message: `Beat analysis failed: ${messageOf(error, 'Unknown error')}` };
      }
    },
  });
}

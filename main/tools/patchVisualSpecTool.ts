/*
 * Changes chosen fields of a project's visual spec after the user's approval. The input schema
 * limits which fields can arrive, the fields that are present go to patchVisualSpec, and the
 * answer holds both the new spec and its text for a prompt. The project comes from the run through
 * answerForProject, not from the input.
 */
import { z } from 'zod';
import { presentFields } from '../../common/json';
import { ASPECT_RATIOS, formatVisualSpecPrompt, VISUAL_STYLES } from '../../common/visualSpec';
import { type AgentTool, defineTool } from '../../platform/agents';
import { patchVisualSpec } from '../projects';
import { answerForProject, getContextEpisodeId } from './context/projectContext';
import { TOOL_IDS } from './toolIds';

export function createPatchVisualSpecTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.patchVisualSpec,
    description:
      '更新 visual-spec.json（白名单：aspectRatio, style, promptAnchor, notes）。禁止 workspace 裸写。',
    requireApproval: true,
    inputSchema: z.object({
      aspectRatio: z.enum(ASPECT_RATIOS).optional(),
      style: z.enum(VISUAL_STYLES).optional(),
      promptAnchor: z.string().min(1).optional(),
      notes: z.string().optional(),
    }),
    execute: (input, context) =>
      answerForProject(context, '', async (projectId) => {
        // All fields are optional in the schema, so a call with none of them gets this far and is
        // turned down here, before anything is written.
        const patch = presentFields(input);
        if (Object.keys(patch).length === 0) throw new Error('patch_visual_spec: 至少提供一个字段');
        const episodeId = getContextEpisodeId(context);
        const spec = await patchVisualSpec(projectId, patch, { source: 'agent', episodeId });
        const message = `已更新 visual-spec.json (revision ${spec.revision})`;
        return { success: true as const, spec, context: formatVisualSpecPrompt(spec), message };
      }),
  });
}

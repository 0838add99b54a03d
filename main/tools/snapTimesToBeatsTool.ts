/*
 * Defines the agent tool that moves given times onto a grid of beats or onsets. The search for the
 * nearest grid point is done by `snapTimesToBeats`; the code here checks the input, passes it on
 * and sums up the answer in one sentence for the model. Nothing is read from or written to the
 * project.
 */
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { snapTimesToBeats } from '../analysis';
import { TOOL_IDS } from './toolIds';

export function createSnapTimesToBeatsTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.snapTimesToBeats,
    description: [
      '将一组时间点吸附到 beat 或 onset 网格。strategy 支持 nearest / next / prev / nearest_onset。',
      '',
      'next/prev 无候选时返回 skipped=true 且保持原时间（不会回退到首尾 beat）。',
      'maxDeltaSec 超限时同样 skipped。',
    ].join('\n'),
    requireApproval: false,
    inputSchema: z.object({
      timesSec: z.array(z.number()).min(1),
      beats: z.array(z.number()),
      onsets: z.array(z.number()).default([]),
      strategy: z.enum(['nearest', 'next', 'prev', 'nearest_onset']),
      maxDeltaSec: z.number().positive().optional(),
    }),
    async execute({ timesSec, beats, onsets, strategy, maxDeltaSec }) {
      const snapped = snapTimesToBeats(timesSec, { beats, onsets }, strategy, maxDeltaSec);
      // Skipped times stay in `snapped`, so its length is the total: five entries with two skipped
      // read "Snapped 3/5 time(s); 2 skipped".
      const skipped = snapped.filter((time) => time.skipped).length;
      const message =
        skipped > 0
          ? `Snapped ${snapped.length - skipped}/${snapped.length} time(s); ${skipped} skipped`
          : `Snapped ${snapped.length} time(s)`;
      return { success: true, snapped, message };
    },
  });
}

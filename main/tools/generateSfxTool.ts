import { z } from 'zod';
import { textOf } from '../../common/json';
import { type AgentTool, defineTool } from '../../platform/agents';
import { NODE_ID_DESCRIPTION, orderMedium } from './context/orderMedium';
import { TOOL_IDS } from './toolIds';

export function createGenerateSfxTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.generateSfx,
    description:
      'Submit a sound-effect generation task to the background task queue. Returns immediately with a taskId — the sound effect will be generated asynchronously.',
    requireApproval: false,
    inputSchema: z.object({
      prompt: z.string().describe('English sound-effect prompt, for example "The fireplace crackles".'),
      nodeId: z.string().optional().describe(NODE_ID_DESCRIPTION),
      model: z.string().default('woosh').describe('Sound-effect model name.'),
      duration: z.number().min(1).max(30).default(10).describe('Requested sound-effect duration in seconds.'),
      label: z.string().optional().describe('Human-readable task label.'),
    }),
    execute: ({ nodeId, label, ...args }, context) =>
      orderMedium(context, {
        type: 'generate-sfx',
        name: 'Sound effect generation',
        nodeId,
        args: { ...args, label: label ?? 'Agent SFX' },
        forNode: {
          kind: 'aiSfx',
          // The agent has searched the library already.
          skipCatalog: true,
          addTo: ({ prompt, model, duration }) => ({
            prompt: isEnglish(prompt) ? prompt : args.prompt,
            model: model || args.model,
            duration: duration || args.duration,
          }),
        },
      }),
  });
}

/** The models know no other language, so the agent translates what the node says. */
function isEnglish(prompt: unknown): boolean {
  return Boolean(textOf(prompt)) && !/\p{Script=Han}|\p{Script=Hangul}|\p{Script=Kana}/u.test(String(prompt));
}

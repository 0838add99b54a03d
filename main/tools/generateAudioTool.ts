/*
 * Defines the agent tool that orders speech, for a bare text or for a node of the canvas. It
 * checks that there is a project and shapes the order; `orderMedium` gets both the plain `args`
 * and, in `forNode`, the rule for filling in a node's data.
 */
import { z } from 'zod';
import { DEFAULT_TTS_VOICES } from '../../common/settings';
import { type AgentTool, defineTool } from '../../platform/agents';
import { NODE_ID_DESCRIPTION, orderMedium, PROMPT_WITHOUT_NODE } from './context/orderMedium';
import { getContextProjectId } from './context/projectContext';
import { TOOL_IDS } from './toolIds';

/**
 * Stands for no choice of voice: the schema puts it in when a call names none, and `addTo`
 * compares against it.
 */
const ANY_VOICE = 'default';

export function createGenerateAudioTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.generateAudio,
    description:
      'Generate speech audio from text via the background task queue. Returns immediately with a taskId.',
    requireApproval: true,
    inputSchema: z.object({
      input: z.string().optional().describe(`The text to convert to speech; ${PROMPT_WITHOUT_NODE}`),
      nodeId: z.string().optional().describe(NODE_ID_DESCRIPTION),
      model: z.string().optional().describe('TTS model name'),
      voice: z.string().default(ANY_VOICE).describe('Voice ID to use for speech synthesis'),
      responseFormat: z
        .enum(['mp3', 'wav', 'opus', 'aac', 'flac'])
        .default('mp3')
        .describe('Output audio format'),
      speed: z.number().min(0.25).max(4).default(1).describe('Speech speed multiplier (0.25-4.0)'),
    }),
    async execute({ input, nodeId, model, voice, responseFormat, speed }, context) {
      if (!getContextProjectId(context)) {
        return { success: false, error: 'projectId is required for audio generation' };
      }
      const args = { prompt: input, model: model ?? '', voice, responseFormat, speed, label: 'Agent TTS' };
      return orderMedium(context, {
        type: 'generate-audio',
        name: 'Audio generation',
        nodeId,
        args,
        forNode: {
          kind: 'aiAudio',
          // What the node holds wins over the call, and an empty string counts as missing. For a
          // node without a voice, 'default' becomes the id of the first entry in
          // DEFAULT_TTS_VOICES, while any other voice is taken as it was given.
          addTo: (data) => ({
            prompt: data.prompt || data.text || input,
            model: data.model || model,
            voice: data.voice || (voice === ANY_VOICE ? DEFAULT_TTS_VOICES[0]?.id : voice),
          }),
        },
      });
    },
  });
}

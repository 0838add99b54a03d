import { z } from 'zod';
import { messageOf } from '../../common/errors';
import { textOf } from '../../common/json';
import { GENERATE_WORKFLOW } from '../../common/workflow';
import { type AgentTool, defineTool, type RequestContext } from '../../platform/agents';
import { modelFor } from '../generation';
import { NODE_ID_DESCRIPTION, orderMedium, PROMPT_WITHOUT_NODE } from './context/orderMedium';
import { getContextWorkflowStep } from './context/workflowStep';
import { TOOL_IDS } from './toolIds';

/** So many are made in one run of a talk, as agents see fit. For all that follow the user is asked, once. */
const FREE_SOUNDS = 10;
/** The names under which the request context carries how many there were, and the user's word on more. */
const ORDERED = 'soundsOrdered';
const MORE = 'moreSounds';

/** A film, which the user has started himself, may have any number. Other runs are begun by a model, too. */
function asksForMore(run: RequestContext): boolean {
  if (run.text('workflowId') === GENERATE_WORKFLOW || run.text(MORE)) return false;
  const ordered = Number(run.text(ORDERED) ?? 0);
  if (ordered < FREE_SOUNDS) run.set(ORDERED, String(ordered + 1));
  return ordered >= FREE_SOUNDS;
}

export function createGenerateSfxTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.generateSfx,
    description:
      'Submit a sound-effect generation task to the background task queue. Returns immediately with a taskId — the sound effect will be generated asynchronously.',
    requireApproval: (_, run) => asksForMore(run),
    approvedWith: () => TOOL_IDS.generateSfx,
    onDecision: (isApproved, run) => run.set(MORE, isApproved ? 'yes' : 'no'),
    inputSchema: z.object({
      prompt: z
        .string()
        .optional()
        .describe(
          `English sound-effect prompt, for example "The fireplace crackles"; ${PROMPT_WITHOUT_NODE}, and where the node's own is not English.`,
        ),
      nodeId: z.string().optional().describe(NODE_ID_DESCRIPTION),
      model: z.string().optional().describe('Sound-effect model (default: that of the settings)'),
      duration: z.number().min(1).max(30).default(10).describe('Requested sound-effect duration in seconds.'),
      label: z.string().optional().describe('Human-readable task label.'),
    }),
    async execute({ nodeId, label, ...args }, context) {
      if (context.requestContext.text(MORE) === 'no') {
        throw new Error('Not ordered: the user wants no more sounds now. Go on without them.');
      }
      // A run tells of each node that could not be made; in a talk nobody would hear of it.
      const requireModel = async (model: unknown) => {
        if (!getContextWorkflowStep(context)) await modelFor('sfxModel', model);
      };
      try {
        if (!nodeId) await requireModel(args.model);
      } catch (error) {
        return { success: false, error: messageOf(error) };
      }
      return orderMedium(context, {
        type: 'generate-sfx',
        name: 'Sound effect generation',
        nodeId,
        args: { ...args, label: label ?? 'Agent SFX' },
        forNode: {
          kind: 'aiSfx',
          // The agent has searched the library already.
          skipCatalog: true,
          addTo: ({ prompt, model, duration }) => ({
            prompt: englishOf(prompt, args.prompt),
            model: model || args.model,
            duration: duration || args.duration,
          }),
          review: async ({ request }) => requireModel('model' in request && request.model),
        },
      });
    },
  });
}

/** The models know no other language, so the agent translates what the node says. */
function englishOf(ofNode: unknown, given: string | undefined): string {
  const isEnglish = (text: string) => !/\p{Script=Han}|\p{Script=Hangul}|\p{Script=Kana}/u.test(text);
  const english = [textOf(ofNode), given].find((text) => text && isEnglish(text));
  if (!english) throw new Error('The node has no English prompt: give one in "prompt"');
  return english;
}

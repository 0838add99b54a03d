/*
 * Orders a video through orderMedium, from the agent's arguments or for a node of the canvas. For
 * a node, addTo joins the node's values with the arguments, review refuses the request or changes
 * it in place, and describe adds a remark for a film without pictures. review leaves its finding
 * in isTextOnly, which describe reads, so the remark appears only if review has run first.
 */
import { z } from 'zod';
import {
  type Canvas,
  linkSources,
  linksTo,
  type NodeOrderRequests,
  pictureOf,
  readMediaState,
  tellPicture,
} from '../../common/canvas';
import { quoteNames } from '../../common/text';
import { type AgentTool, defineTool } from '../../platform/agents';
import { readCast } from '../series';
import { NODE_ID_DESCRIPTION, orderMedium, PROMPT_WITHOUT_NODE } from './context/orderMedium';
import { getContextWorkflowStep } from './context/workflowStep';
import { TOOL_IDS } from './toolIds';

export function createGenerateVideoTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.generateVideo,
    description:
      'Submit a video generation task to the background task queue. Returns immediately with a taskId — the video will be generated asynchronously.',
    requireApproval: false,
    inputSchema: z.object({
      prompt: z.string().optional().describe(`What happens in the video; ${PROMPT_WITHOUT_NODE}`),
      nodeId: z
        .string()
        .optional()
        .describe(`${NODE_ID_DESCRIPTION} While the picture that leads to it is being made, the call waits.`),
      model: z.string().optional(),
      negativePrompt: z.string().optional(),
      audioUrl: z.string().optional(),
      resolution: z.enum(['720P', '1080P']).default('720P'),
      ratio: z.enum(['16:9', '9:16', '1:1', '4:3', '3:4']).default('16:9'),
      duration: z.number().int().min(2).max(15).default(5),
      promptExtend: z.boolean().default(true),
      watermark: z.boolean().default(false),
      seed: z.number().int().optional(),
    }),
    async execute({ nodeId, ...args }, context) {
      // Belongs to one call, so that orders running side by side do not overwrite each other's
      // finding.
      let isTextOnly = false;
      return orderMedium(context, {
        type: 'generate-video',
        name: 'Video generation',
        nodeId,
        args: { ...args, label: 'Agent Video' },
        forNode: {
          kind: 'aiVideo',
          allowTextOnly: true,
          // What the node says wins. An empty prompt or model, or a duration of 0, falls back to
          // the agent's argument.
          addTo: ({ prompt, model, duration }) => ({
            prompt: prompt || args.prompt,
            model: model || args.model,
            duration: duration || args.duration,
          }),
          waitsForPictures: true,
          async review({ channel, request }, canvas) {
            if (channel !== 'video:generate') return;
            isTextOnly = !request.imageUrls?.length;
            // Its picture could not be made. With it, the film would be paid for again; in a talk the user decides.
            const isOfRun = getContextWorkflowStep(context) !== undefined;
            // With a picture at hand, or outside a workflow step, the list is empty and the order
            // goes on. Within a step, any name still waited for stops it.
            const names = isTextOnly && isOfRun ? readMediaState(canvas).get(request.nodeId)?.waitsFor : [];
            if (names?.length)
              throw new Error(`Not ordered: it is made from ${quoteNames(names, 'en')}. Go on without it.`);
            const prompt = await beginWithFirstFrame(request, canvas);
            // A film from text alone gets the description in its prompt. With pictures the prompt
            // stays as it was, and the longer one goes beside it as promptWithoutPictures.
            Object.assign(request, isTextOnly ? { prompt } : { promptWithoutPictures: prompt });
          },
          describe: () =>
            isTextOnly ? 'It is made from text alone: no picture leads to the node.' : undefined,
        },
      });
    },
  });
}

/** The film's own prompt says what moves. Who and where, only the picture would have shown. */
async function beginWithFirstFrame(
  { nodeId, projectId, prompt, imageUrls = [] }: NodeOrderRequests['video:generate'],
  canvas: Canvas,
): Promise<string> {
  // Only the first picture is described; further ones play no part here.
  const [url] = imageUrls;
  const linked = linkSources(canvas.nodes, linksTo(canvas.edges, nodeId)).get(nodeId) ?? [];
  // Linked nodes are looked at only where there is no url. A url that matches no node finds
  // nothing, and the prompt goes back unchanged.
  const first = url
    ? canvas.nodes.find((node) => pictureOf(node)?.trim() === url.trim())
    : // One that could not be made.
      linked.find(({ node }) => pictureOf(node) !== undefined)?.node;
  if (!first) return prompt;
  const words = tellPicture(canvas, first.id, await readCast(projectId));
  // An empty description or prompt drops out, so no stray line break remains.
  return [words, prompt].filter(Boolean).join('\n');
}

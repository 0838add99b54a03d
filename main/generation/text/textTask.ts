/*
 * Runs text tasks by handing the node's prompt to the writer it was created with. The call is made
 * inside `order`, after the gateway has been checked; what comes back is split into the text and
 * the notes about the gateway, which both go into the result.
 */
import { textOf } from '../../../common/json';
import { resolveNewApiCredentials } from '../../settings';
import type { RunTaskHandler } from '../../tasks';
import { noteStandIn, requireGatewayOf } from '../gateway/gatewayOfOrder';
import { notesOf } from '../gateway/orderNotes';

/** Has an agent write one text. */
export type WriteText = (request: {
  prompt: string;
  projectId: string;
  episodeId?: string;
  skillId?: string;
  model?: string;
  signal?: AbortSignal;
}) => Promise<{ success: true; text: string } | { success: false; error: string }>;

/** `writeText` is missing as long as there are no agents: then every text fails. */
export function createTextHandler(writeText: WriteText | undefined): RunTaskHandler {
  return {
    type: 'generate-text',
    async run(args, _destDir, { signal, order }) {
      // Checked at each run and not at creation, so the handler can be registered without a
      // writer.
      if (!writeText) throw new Error('Text handler not initialized');
      const { text, ...notes } = await order(async () => {
        const gateway = await resolveNewApiCredentials();
        requireGatewayOf(args.modelOf, gateway);
        const answer = await writeText({
          prompt: textOf(args.prompt) ?? '',
          projectId: textOf(args.projectId) ?? '',
          episodeId: textOf(args.episodeId),
          skillId: textOf(args.skillId),
          model: textOf(args.model),
          signal,
        });
        // A failure without a message gets the general one.
        if (!answer.success) throw new Error(answer.error || 'Text generation failed');
        // Success with an empty text counts as a failure, so a completed task always has words in
        // it.
        if (!answer.text) throw new Error('Text generation failed');
        return { text: answer.text, ...noteStandIn(gateway) };
      });
      return { result: { text, ...notesOf(notes) }, paths: [] };
    },
  };
}

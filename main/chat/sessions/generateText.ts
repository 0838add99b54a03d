/*
 * Asks the `text-generator` agent for one text and answers with either the text or an error
 * message. `generateText` checks the prompt, runs `write` under the chosen model and turns what it
 * throws into a failed result. `write` gathers the project's context, streams the reply and adds
 * its pieces up, then asks how the run ended. A broken or cut reply leaves `write` as an
 * exception, so that a partial text is not passed on.
 */
import { explainModelError, extractStreamErrorMessage } from '../../../common/chat';
import { messageOf } from '../../../common/errors';
import { textOf } from '../../../common/json';
import { RequestContext } from '../../../platform/agents';
import { applyEpisodeScopedRequestContext } from '../../canvas';
import { buildProjectContextPrompt, getProjectContextFields } from '../../instructions';
import { describePersona } from '../../personas';
import { getProjectDir, readProjectById } from '../../projects';
import { translateMain } from '../../requests';
import { explainCutText } from '../explainCut';
import type { AgentAccess } from './agentAccess';

export interface GenerateTextRequest {
  prompt: string;
  projectId: string;
  /** That at work when absent. */
  episodeId?: string;
  skillId?: string;
  model?: string;
  signal?: AbortSignal;
}

export type GenerateTextResult = { success: true; text: string } | { success: false; error: string };

const MAX_STEPS = 5;

/** One text from the agent that writes for canvas nodes and forms; nobody is asked anything. Never throws. */
export async function generateText(
  access: AgentAccess,
  request: GenerateTextRequest,
): Promise<GenerateTextResult> {
  if (!request.prompt.trim()) return { success: false, error: 'Prompt is required' };
  try {
    const work = () => write(access, request);
    // Without `withModels` the optional call gives undefined, and `??` starts the work directly.
    const text = await (access.withModels?.(request.model, work) ?? work());
    if (!text.trim()) return { success: false, error: 'Agent returned empty text' };
    return { success: true, text };
  } catch (error) {
    // Asked of the signal before the error is looked at: whatever a stopped run throws, the caller
    // hears of a cancel, and nothing is logged.
    if (request.signal?.aborted) return { success: false, error: 'Aborted' };
    console.error('[generateText] failed:', error);
    const message = messageOf(error, 'Text generation failed');
    return { success: false, error: explainModelError(message, translateMain) };
  }
}

async function write(access: AgentAccess, request: GenerateTextRequest): Promise<string> {
  const { projectId, prompt, skillId, model, signal } = request;
  const agent = access.getAgent('text-generator');
  if (!agent) throw new Error('Text generator agent not found');
  const skill = skillId ? await access.describeActiveSkills?.([skillId]) : undefined;
  const project = await readProjectById(projectId);
  const requestContext = new RequestContext([
    ['projectId', projectId],
    ...(model ? [['composerModel', model] as const] : []),
  ]);
  await applyEpisodeScopedRequestContext(requestContext, projectId, request.episodeId);
  // One thread for the whole project, whichever episode is meant, so earlier texts and this one
  // share a memory.
  const thread = `${projectId}_canvas`;
  const context = buildProjectContextPrompt({
    ...getProjectContextFields(project),
    projectId,
    projectRootDir: getProjectDir(projectId),
    personaContext: describePersona(),
  });
  const run = await agent.stream(
    [
      { role: 'system', content: context },
      // For this text alone: what is said to the agent it would remember, and take for activated in the next one.
      ...(skill ? [{ role: 'system' as const, content: skill }] : []),
      { role: 'user', content: prompt },
    ],
    {
      memory: { thread, resource: thread },
      requestContext,
      maxSteps: MAX_STEPS,
      questions: 'decline',
      abortSignal: signal,
    },
  );
  if (!run.fullStream) throw new Error('Agent did not return a readable stream');
  let text = '';
  for await (const event of run.fullStream) {
    signal?.throwIfAborted();
    const piece = textOf(event.payload.text) ?? '';
    if (event.type === 'text-delta') text += piece;
    // The length of the piece alone counts: with "Hello wor" gathered, taking back "wor" leaves 9
    // - 3 = 6 characters, "Hello ".
    if (event.type === 'text-taken-back') text = text.slice(0, text.length - piece.length);
    // A text that broke off must not pass for a whole one.
    if (event.type === 'error') throw new Error(extractStreamErrorMessage(event));
  }
  // The check in the loop runs when an event arrives; a stream that simply ends after an abort is
  // caught here.
  signal?.throwIfAborted();
  // Asked once the stream is read. For `empty` the pieces gathered so far are dropped, and
  // `generateText` reports the empty text as a failure.
  const { end } = await run.answer();
  // What was said between the calls is not the text.
  if (end === 'empty') return '';
  const cut = explainCutText(end);
  if (cut) throw new Error(cut);
  return text;
}

/*
 * Stops the agent to ask the user about creative choices and returns the answer once there is one.
 * The same execute runs at first and again on resuming: it looks for an answer in the resume data
 * and, if it finds none, suspends with the message and questions.
 */
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { resolveToolProjectId } from './context/projectContext';
import { TOOL_IDS } from './toolIds';

const HEADING = '需要你确认几个创作选择（请在下方输入框一次性回复）：';

/** Asks the user about creative choices, and asks again until there is an answer. */
export function createConfirmCreativeChoicesTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.confirmCreativeChoices,
    description:
      'Pause for human confirmation on creative choices (e.g. SFX add/remove, character style, colors, voice preference). This tool suspends the supervisor stream and resumes when the user provides a single free-form answer.',
    inputSchema: z.object({
      projectId: z.string().optional().describe('Project UUID; defaults to request context projectId'),
      message: z.string().optional().describe('Optional message shown to the user'),
      questions: z.array(z.string()).optional().describe('Optional list of questions for the user to answer'),
      reason: z.string().optional().describe('Optional short reason/title for why confirmation is needed'),
    }),
    suspendSchema: z.object({
      message: z.string(),
      questions: z.array(z.string()).optional(),
      question: z.string().optional(),
      reason: z.string().optional(),
    }),
    resumeSchema: z.object({ userInput: z.string(), confirmed: z.boolean().optional() }),
    outputSchema: z.object({ confirmed: z.boolean(), userInput: z.string(), projectId: z.string() }),
    async execute(input, context) {
      const projectId = resolveToolProjectId(input.projectId, context);
      const answer = (context.agent.resumeData ?? {}) as { userInput?: unknown; confirmed?: boolean };
      // An answer of blanks trims to nothing and leads to another suspension, so the agent does
      // not go on with an empty choice.
      const userInput = typeof answer.userInput === 'string' ? answer.userInput.trim() : '';
      // Text without the flag counts as confirmed, while an explicit false is passed on with the
      // text.
      if (userInput) return { confirmed: answer.confirmed ?? true, userInput, projectId };

      // Blank questions are dropped. If none remain, the message is the heading alone and the
      // questions field is left out.
      const questions = (input.questions ?? []).map((question) => question.trim()).filter(Boolean);
      const list = questions.length > 0 ? ['', ...questions.map((question) => `- ${question}`)] : [];
      // A message from the model replaces the heading and list as a whole. The questions still
      // travel in their own field, so they are not lost.
      await context.agent.suspend({
        reason: input.reason?.trim() || '需要确认',
        message: input.message?.trim() || [HEADING, ...list].join('\n'),
        ...(questions.length > 0 && { questions }),
      });
      // Keeps to the output schema if suspend returns: unconfirmed, with an empty answer.
      return { confirmed: false, userInput: '', projectId };
    },
  });
}

/*
 * Turns a user's answer into one line of text for the chat. Typed input comes back trimmed; the
 * other kinds become a translated sentence under chat.interactionDecision, filled with the tool's
 * title or with the stage and file.
 */
import { toolTitle } from '../../../common/chat';
import type { Translate } from '../../../common/text';

/** What the user answered to a question of a run. */
export type InteractionDecision =
  | { kind: 'supervisor_input'; userInput: string }
  | { kind: 'adaptation_requested'; toolName: string }
  | { kind: 'tool_approve' | 'tool_decline'; toolName: string }
  | { kind: 'stage_approve' | 'stage_revise'; stageLabel: string; fileName: string; feedback?: string };

/** The line by which the conversation remembers an answer; empty when there is nothing to remember. */
export function buildInteractionDecisionText(decision: InteractionDecision, translate: Translate): string {
  // The names given here are the last part of a translation key, so renaming one means changing
  // the translations too.
  const say = (name: string, values: Record<string, string>) =>
    translate(`chat.interactionDecision.${name}`, values);
  switch (decision.kind) {
    case 'supervisor_input':
      // The one kind without a sentence of its own, so blank input gives an empty string.
      return decision.userInput.trim();
    case 'adaptation_requested':
      return say('adaptationRequested', { toolName: toolTitle(decision.toolName, translate) });
    case 'tool_approve':
      return say('toolApprove', { toolName: toolTitle(decision.toolName, translate) });
    case 'tool_decline':
      return say('toolDecline', { toolName: toolTitle(decision.toolName, translate) });
    case 'stage_approve':
      return say('stageApprove', { stage: decision.stageLabel, fileName: decision.fileName });
    case 'stage_revise':
      // Feedback of blanks only trims to an empty string, which || passes over and ?? would keep;
      // " shorter " gives "shorter".
      return (
        decision.feedback?.trim() ||
        say('stageReviseFallback', { stage: decision.stageLabel, fileName: decision.fileName })
      );
  }
}

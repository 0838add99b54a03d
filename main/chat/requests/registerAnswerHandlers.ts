/*
 * Takes the user's answers to tool approvals, stage approvals and supervisor questions, and passes
 * them to the run that waits. Each handler describes its question by a predicate over the pending
 * gates, turns the answer into a decision text, and gives both to the runs service. When that
 * finds nothing to answer, the window gets a failure instead of a silent success.
 */
import { z } from 'zod';
import { type AskOf, IPC_CHANNELS, ipcFail, ipcOk } from '../../../bridge';
import type { PendingGate } from '../../../common/chat';
import { isPlainObject } from '../../../common/json';
import { findStageByStageId } from '../../../common/pipeline';
import { adaptationDecisionSchema } from '../../../common/series/adaptation';
import { episodeIdFromPath } from '../../../common/storyboard';
import { tellPlanFault, validatePlanArtifactOnDisk } from '../../projects';
import { answer, registerIpcHandler, translateMain } from '../../requests';
import { TOOL_IDS } from '../../tools';
import { buildInteractionDecisionText, type InteractionDecision } from '../runs/interactionDecision';
import type { ChatServices } from './ChatServices';

/** The user's answers to the questions of a run. One that is refused leaves the question open. */
export function registerAnswerHandlers({
  runs,
  directChats,
}: Pick<ChatServices, 'runs' | 'directChats'>): void {
  const { chat: channels } = IPC_CHANNELS;
  const toText = (decision: InteractionDecision) => buildInteractionDecisionText(decision, translateMain);

  registerIpcHandler(
    channels.respondToApproval,
    answer('No pending tool approval', async ({ streamId, toolCallId, approved }) => {
      // The tool call's id is compared as well as the stream's, so an answer given to one call
      // cannot settle another call of the same stream.
      const isAsked = (gate: PendingGate) =>
        gate.kind === 'tool' && gate.payload.streamId === streamId && gate.payload.toolCallId === toolCallId;
      const gate = runs.findQuestion(isAsked);
      const toolName = gate?.kind === 'tool' ? gate.payload.toolName : '';
      const decision = toText({ kind: approved ? 'tool_approve' : 'tool_decline', toolName });
      // Direct chats are asked only when no run took the answer. Their approvals are found by
      // stream and call id alone, without the decision text.
      const isAnswered =
        (await runs.answer(isAsked, approved, decision)) ||
        directChats.answerApproval(streamId, toolCallId, approved);
      return isAnswered ? ipcOk() : ipcFail('No pending tool approval');
    }),
  );

  registerIpcHandler(
    channels.respondToStageApproval,
    answer('No pending stage approval', async ({ projectId, streamId, runId, stageId, action, feedback }) => {
      // A revision without words is refused before any gate is looked up; feedback of mere spaces
      // counts as none.
      if (action === 'revise' && !feedback?.trim()) return ipcFail('Revision feedback required');
      const isAsked = (gate: PendingGate) =>
        gate.kind === 'stage' &&
        gate.payload.streamId === streamId &&
        gate.payload.runId === runId &&
        gate.payload.stageId === stageId;
      const gate = runs.findQuestion(isAsked);
      // The gate must be at hand before anything is answered, since the file to check and the name
      // of its step come from its payload.
      if (gate?.kind !== 'stage') return ipcFail('No pending stage approval');
      const { fileName, primitiveId } = gate.payload;
      if (action === 'approve') {
        // The file of the episode that the run works on, whichever the user has open by now.
        const episodeIdHint = episodeIdFromPath(fileName);
        // The file is checked on disk at the moment of approval, as it may have changed since the
        // question was put. A revision skips this check, so a broken file can still be sent back
        // for rework.
        const verdict = await validatePlanArtifactOnDisk(projectId, primitiveId, { episodeIdHint });
        if (!verdict.ok) return ipcFail(tellPlanFault(verdict, fileName));
      }
      const labelKey = findStageByStageId(stageId)?.labelKey;
      const stageLabel = labelKey ? translateMain(labelKey) : stageId;
      const kind = action === 'approve' ? 'stage_approve' : 'stage_revise';
      const decision = toText({ kind, stageLabel, fileName, feedback });
      // The predicate is matched anew here, because the question may have been settled while the
      // file was being checked.
      const isAnswered = await runs.answer(isAsked, { action, feedback }, decision);
      return isAnswered ? ipcOk() : ipcFail('No pending stage approval');
    }),
  );

  registerIpcHandler(
    channels.respondToSupervisorSuspend,
    answer('No pending supervisor suspend', async ({ streamId, runId, resumeData }) => {
      const isAsked = (gate: PendingGate) =>
        gate.kind === 'supervisor_suspend' &&
        gate.payload.streamId === streamId &&
        gate.payload.runId === runId;
      // The answer is parsed before the run is touched, so a malformed one returns its error and
      // never resumes anything.
      const read = readSuspendAnswer(resumeData);
      if ('error' in read) return ipcFail(read.error);
      const isAnswered = await runs.answer(isAsked, read.data, toText(read.decision));
      return isAnswered ? ipcOk() : ipcFail('No pending supervisor suspend');
    }),
  );
}

type SuspendAnswer = { data: object; decision: InteractionDecision } | { error: string };

function readSuspendAnswer(resumeData: AskOf<'chat:supervisorSuspendResponse'>['resumeData']): SuspendAnswer {
  const given: Record<string, unknown> = isPlainObject(resumeData) ? resumeData : {};
  // Both keys must be present for an adaptation decision. An object with only a decision falls
  // through and is passed on unparsed as ordinary supervisor input.
  if ('decision' in given && 'proposalHash' in given) {
    const { data, error } = adaptationDecisionSchema.safeParse(given);
    if (!data) return { error: `Invalid adaptation resume: ${z.prettifyError(error)}` };
    return {
      data,
      decision: { kind: 'adaptation_requested', toolName: TOOL_IDS.confirmShortDramaAdaptation },
    };
  }
  const userInput = typeof given.userInput === 'string' ? given.userInput : '';
  return { data: given, decision: { kind: 'supervisor_input', userInput } };
}

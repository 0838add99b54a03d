/*
 * Joins the session, the answers to questions, the turns and the composer into one store, all
 * working on the same `get` and `set`. The session is created first, because the turns are handed
 * its functions for following a run and for closing or answering a question. Setters here change
 * the composer's fields, and the subscription at the end hands such changes to
 * `keepComposerDraft`. A reply that is saved goes through the bridge into its stage's document,
 * after which the pipeline's status is read again.
 */
import { create } from 'zustand';
import type { ChatMessage } from '../../../common/chat';
import { messageOf } from '../../../common/errors';
import { episodeOf } from '../../../common/project';
import type { SkillDoc } from '../../../common/skills';
import type { ChatAttachment } from '../pipeline/pipelineAttachments';
import { usePipelineStore } from '../pipeline/usePipelineStore';
import { placeOnScreen } from '../projects/place';
import { getMessageText } from './chatMessages';
import { type ChatSessionFacts, type ChatStoreAccess, NO_CHAT_SESSION } from './chatSessionFacts';
import { keepComposerDraft } from './composerDrafts';
import { deleteMessage } from './deleteMessage';
import type { QuestionVerbs } from './questions';
import { createSession, type SessionVerbs } from './session';
import { cleanStageOutput } from './stageReplies';
import { createTurns, type TurnVerbs } from './turns';

interface Verbs extends SessionVerbs, QuestionVerbs, TurnVerbs {
  setDraftInput(text: string): void;
  /** Puts a text into the composer, in place of the last one that came so. What the user has written stays behind it. */
  prepareDraft(text: string): void;
  /** A file that is attached already is not attached again. */
  addAttachments(attachments: readonly ChatAttachment[]): void;
  removeAttachment(id: string): void;
  setActiveSkills(skills: SkillDoc[]): void;
  setActiveSubAgentStageId(stageId: string): void;
  deleteSubAgentMessage(messageId: string): Promise<void>;
  /** Takes a reply over into its stage's document; answers why not, or null. */
  saveStageFromMessage(message: ChatMessage, mode?: 'append'): Promise<string | null>;
}

/** The chats of the open project: what was said, what runs, what is asked, and what the user is about to say. */
export const useChatSessionStore = create<ChatSessionFacts & Verbs>()((set, get) => {
  const access: ChatStoreAccess = { get, set };
  const session = createSession(access);
  const { verbs: answers } = session.questions;
  // The text `prepareDraft` put in last. It is kept outside the state, so changing it notifies no
  // subscriber.
  let prepared = '';

  return {
    ...NO_CHAT_SESSION,
    ...session.verbs,
    ...answers,
    ...createTurns(access, {
      answerSuspension: answers.respondToSupervisorSuspend,
      stopFollowing: session.stopFollowing,
      showOlder: session.showOlder,
      // Questions are closed by the path a run state takes: an idle phase is passed in as if the
      // run had reported it.
      closeQuestions: () => session.questions.followRunState({ phase: 'idle' }),
      followActiveRun: session.followActiveRun,
      syncRunState: session.syncRunState,
    }),

    // Typing also clears the error of the last failed send.
    setDraftInput: (draftInput) => set({ draftInput, sendError: null }),
    prepareDraft(text) {
      const { draftInput, setDraftInput } = get();
      // With "A" prepared and "A\n\nmine" in the composer, "\n\nmine" is cut off and trimmed, and
      // preparing "B" gives "B\n\nmine". If the user has changed the start, the prefix no longer
      // matches and the whole draft counts as written.
      const written = draftInput.startsWith(prepared) ? draftInput.slice(prepared.length) : draftInput;
      prepared = text;
      setDraftInput([text, written.trim()].filter(Boolean).join('\n\n'));
    },
    addAttachments: (added) =>
      set(({ attachments }) => {
        const known = new Set(attachments.map(({ id }) => id));
        return { attachments: [...attachments, ...added.filter(({ id }) => !known.has(id))] };
      }),
    removeAttachment: (id) =>
      set(({ attachments }) => ({ attachments: attachments.filter((attachment) => attachment.id !== id) })),
    setActiveSkills: (activeSkills) => set({ activeSkills }),
    setActiveSubAgentStageId: (activeSubAgentStageId) => set({ activeSubAgentStageId }),

    // The stage is read when the call comes, so the message is sought in the chat that is active
    // then.
    deleteSubAgentMessage: (messageId) => deleteMessage(access, get().activeSubAgentStageId, messageId),

    async saveStageFromMessage(message, mode) {
      const { projectId } = get();
      const { stage: stageId } = message;
      if (!projectId || !stageId) return 'No stage on message';
      const text = getMessageText(message);
      if (!text) return 'No assistant content to write';
      try {
        const content = cleanStageOutput(text);
        // The message's own episode goes before the one on screen, which may have changed since
        // the reply was written.
        const place = { projectId, episodeId: message.episodeId ?? episodeOf(placeOnScreen()) };
        const request = { ...place, stageId, content, source: 'manual-approved' };
        const answer = await appBridge.pipeline.saveStageDocument({ ...request, ...(mode && { mode }) });
        if (!answer.success) return answer.error || `Failed to write ${stageId}.md`;
        // Reached only once the document is saved; a refused save leaves the later stages as they
        // are. The status is read last so that it can show the new marks.
        await appBridge.pipeline.markDownstreamStale({ ...place, fromStageId: stageId });
        await usePipelineStore.getState().getPipelineStatus();
        return null;
      } catch (error) {
        return messageOf(error, 'Failed to write stage document');
      }
    },
  };
});

useChatSessionStore.subscribe((chat, before) => {
  const { projectId, draftInput, attachments, activeSkills } = chat;
  // When the project changes, the composer's fields may change with it; that is no edit by the
  // user and is not kept.
  if (!projectId || projectId !== before.projectId) return;
  // Compared by identity, so a list must be replaced, not changed in place, for its change to be
  // kept.
  const isSame =
    draftInput === before.draftInput &&
    attachments === before.attachments &&
    activeSkills === before.activeSkills &&
    chat.answerDraft === before.answerDraft;
  if (!isSame) keepComposerDraft(projectId, chat);
});

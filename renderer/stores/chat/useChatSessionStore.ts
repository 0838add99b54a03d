import { create } from 'zustand';
import type { ChatAttachment } from '../pipeline/pipelineAttachments';
import type { ChatActivity } from './chatActivity';

interface Composer {
  /** What stands in the composer, not sent yet. */
  draftInput: string;
  attachments: ChatAttachment[];
  setDraftInput(text: string): void;
  /** A file that is attached already is not attached again. */
  addAttachments(attachments: readonly ChatAttachment[]): void;
  removeAttachment(id: string): void;
}

interface OrchestratorStream {
  /** Ends the reply that streams; none while nothing does. */
  abortOrchestratorStream: (() => void) | null;
  stopOrchestratorStream(): void;
}

/** The chat of the open project: what runs in it, and what the user is about to say. */
export const useChatSessionStore = create<ChatActivity & Composer & OrchestratorStream>()((set, get) => ({
  isSendingOrchestrator: false,
  isReattachingOrchestrator: false,
  orchestratorMessages: [],
  frozenOrchestratorMessages: null,
  streamingStageIds: [],
  streamingMessageId: null,
  lastDelegationAgentId: null,
  activeSubAgentStageId: '',
  subAgentMessages: {},
  pendingApprovals: {},
  interactionGate: { active: false },

  draftInput: '',
  attachments: [],
  setDraftInput: (draftInput) => set({ draftInput }),
  addAttachments: (added) =>
    set(({ attachments }) => {
      const known = new Set(attachments.map(({ id }) => id));
      return { attachments: [...attachments, ...added.filter(({ id }) => !known.has(id))] };
    }),
  removeAttachment: (id) =>
    set(({ attachments }) => ({ attachments: attachments.filter((attachment) => attachment.id !== id) })),

  abortOrchestratorStream: null,
  stopOrchestratorStream: () => get().abortOrchestratorStream?.(),
}));

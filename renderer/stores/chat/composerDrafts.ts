/*
 * Keeps one composer draft per project id in a persisted zustand store; reading fills gaps from
 * the empty draft, and writing replaces or drops the whole entry.
 */
import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import { keptFieldsStorage } from '../keptFieldsStorage';
import { type ComposerDraft, EMPTY_DRAFT } from './chatSessionFacts';

/** What stands in the composers of the projects, also after a restart. */
const useComposerDrafts = create<{ drafts: Record<string, ComposerDraft> }>()(
  persist(() => ({ drafts: {} }), { name: 'tessaloom-chat-drafts', storage: keptFieldsStorage() }),
);

export function readComposerDraft(projectId: string): ComposerDraft {
  // Spreading undefined adds nothing, so a project without an entry gets the empty draft.
  return { ...EMPTY_DRAFT, ...useComposerDrafts.getState().drafts[projectId] };
}

export function keepComposerDraft(
  projectId: string,
  { draftInput, attachments, activeSkills, answerDraft }: ComposerDraft,
): void {
  const { [projectId]: _, ...drafts } = useComposerDrafts.getState().drafts;
  // Spaces alone still count as a draft; an answer draft with empty text does not.
  const isEmpty = !draftInput && attachments.length === 0 && activeSkills.length === 0 && !answerDraft?.text;
  const draft = { draftInput, attachments, activeSkills, answerDraft };
  useComposerDrafts.setState({ drafts: isEmpty ? drafts : { ...drafts, [projectId]: draft } });
}

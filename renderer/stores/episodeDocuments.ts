/** The document tabs of the episode workspace. */
export const EPISODE_ARTIFACT_TABS = [
  { id: 'script', fileName: 'script.md', titleKey: 'documents.artifact.script' },
  { id: 'storyboard', fileName: 'storyboard.md', titleKey: 'documents.artifact.storyboard' },
  { id: 'assets-prompts', fileName: 'assets-prompts.md', titleKey: 'documents.artifact.assetsPrompts' },
] as const;

/** One document in an editor: what is typed, and what the file holds. */
export interface DocumentState {
  loading: boolean;
  exists: boolean;
  content: string;
  savedContent: string;
  error: string | null;
  saving: boolean;
}

export const EMPTY_DOCUMENT_STATE: Readonly<DocumentState> = {
  loading: false,
  exists: false,
  content: '',
  savedContent: '',
  error: null,
  saving: false,
};

/** The text of a document that is made because its tab was opened. */
export function newDocumentContent(title: string): string {
  return `# ${title}\n\n`;
}

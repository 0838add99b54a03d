/** The document tabs of the episode workspace. */
export const EPISODE_ARTIFACT_TABS = [
  { id: 'script', fileName: 'script.md', titleKey: 'documents.artifact.script' },
  { id: 'storyboard', fileName: 'storyboard.md', titleKey: 'documents.artifact.storyboard' },
  { id: 'assets-prompts', fileName: 'assets-prompts.md', titleKey: 'documents.artifact.assetsPrompts' },
] as const;

/** The text of a document that is made because its tab was opened. */
export function newDocumentContent(title: string): string {
  return `# ${title}\n\n`;
}

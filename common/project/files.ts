import { baseNameOf } from '../paths';

export interface DirectoryEntry {
  name: string;
  path: string;
  isDirectory: boolean;
  size: number;
  createdAt: string;
  updatedAt: string;
}

export interface DirectoryTreeNode extends DirectoryEntry {
  /** New on every listing. */
  id: string;
  /** Like `path`, relative to the root of the tree. */
  relativePath: string;
  /** 0 for the root's entries. */
  depth: number;
  children?: DirectoryTreeNode[];
}

export interface MarkdownDocumentList {
  /** Newest first. */
  documents: { relativePath: string; updatedAt: string }[];
  /** When the project's look and breakdown files changed, for those that exist. */
  fileTimestamps: Record<string, string>;
}

const PROTECTED_PROJECT_FILES = new Set([
  'project.json',
  'canvas.json',
  'visual-spec.json',
  'topic.md',
  'topic.json',
  'research.md',
  'research.json',
  'script.md',
  'script.json',
  'storyboard.md',
  'assets.md',
  'video-synthesis.md',
  'video-synthesis.json',
  'index.html',
  'zeravurarus.json',
  'publish.md',
  'ppt-pdf.md',
  'ppt-pdf.json',
  'tts-t2i.json',
]);

/** Files the system makes and needs under their name: a user can neither rename nor delete them. */
export function isProtectedProjectFile(path: string): boolean {
  const name = baseNameOf(path).toLowerCase();
  return PROTECTED_PROJECT_FILES.has(name) || name.endsWith('.md.tmp');
}

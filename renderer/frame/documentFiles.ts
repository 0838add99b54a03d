import type { NavigateFunction } from 'react-router';
import { serializeFrontmatterYaml } from '../../common/pipeline';
import {
  fileBaseName,
  messageOf,
  type OpenedFile,
  projectRoutes,
  structuredFileKind,
  useProjectStore,
} from '../stores';

interface DocumentPlace {
  projectId: string;
  relativePath: string;
  episodeId?: string;
}

/** Makes a document of a header alone; one that exists is left as it is. */
export async function createProjectDocument(
  document: DocumentPlace & { header: Record<string, string> },
): Promise<{ created: boolean; error?: string }> {
  const { projectId, relativePath: path, episodeId, header } = document;
  try {
    const found = await appBridge.file.exists({ projectId, path, episodeId });
    if (!found.success) return { created: false, error: found.error };
    if (found.data.exists) return { created: false };
    const content = `---\n${serializeFrontmatterYaml(header)}\n---\n\n`;
    const saved = await appBridge.file.save({ projectId, path, content, episodeId });
    return saved.success
      ? { created: true }
      : { created: false, error: saved.error || 'Failed to create document' };
  } catch (error) {
    return { created: false, error: messageOf(error, 'Failed to create document') };
  }
}

type DocumentToOpen = DocumentPlace & { displayName: string; navigate: NavigateFunction };

/** Shows a document on the project's file page; false when it cannot be read. */
export function openMarkdownDocument(document: DocumentToOpen): Promise<boolean> {
  return openDocument(document, 'markdown');
}

export function openJsonDocument(document: DocumentToOpen): Promise<boolean> {
  return openDocument(document, structuredFileKind(document.relativePath) ?? 'json');
}

async function openDocument(document: DocumentToOpen, kind: string): Promise<boolean> {
  const { projectId, relativePath: path, episodeId, displayName: name, navigate } = document;
  const answer = await appBridge.file.readFile({ path, projectId, episodeId }).catch(() => undefined);
  if (!answer?.success) return false;
  const { content } = answer.data;
  showFile(projectId, { path, name, kind, content, savedContent: content, episodeId }, navigate);
  return true;
}

export function showFile(projectId: string, file: OpenedFile, navigate: NavigateFunction): void {
  useProjectStore.getState().setOpenedFile(file);
  navigate(projectRoutes.file(projectId, file.path));
}

const ORDERED_FILES = ['topic.md', 'research.md', 'script.md', 'storyboard.md', 'assets-prompts.md'];

// A storyboard is often called a script too, so its words are looked for first.
const RANKS_BY_NAME: [RegExp, number][] = [
  [/主题|topic/, 0],
  [/调研|research/, 1],
  [/分镜|storyboard/, 3],
  [/提示词|prompt/, 4],
  [/脚本|script/, 2],
];

/** The place of a document in the order of production, 5 for one outside it. */
export function documentOrderRank(document: { relativePath: string; displayName: string }): number {
  const known = ORDERED_FILES.indexOf(fileBaseName(document.relativePath).toLowerCase());
  if (known >= 0) return known;
  const name = document.displayName.toLowerCase();
  return RANKS_BY_NAME.find(([words]) => words.test(name))?.[1] ?? 5;
}

/*
 * Creates project documents without replacing existing ones, and opens documents on the file page.
 * The two creators build a header and leave the check and the save to createDocument; the two
 * openers choose a kind and leave the reading to openDocument, which ends in showFile. Failed file
 * calls come back as values, an `error` or false, and not as exceptions.
 */
import type { NavigateFunction } from 'react-router';
import { messageOf } from '../../common/errors';
import { serializeFrontmatterYaml } from '../../common/pipeline';
import type { PlaceFields } from '../../common/project';
import {
  type OpenedFile,
  projectRoutes,
  structuredFileKind,
  textKey,
  useProjectStore,
  useUnsavedTexts,
} from '../stores';

interface DocumentPlace extends PlaceFields {
  relativePath: string;
}

/** Makes a document that holds its title alone; one that exists is left as it is. */
export function createProjectDocument(document: DocumentPlace & { title?: string }) {
  // A title of nothing but spaces counts as none, and the document is then created empty, without
  // a header.
  const title = document.title?.trim();
  return createDocument(document, title ? headerOf({ title }) : '');
}

/** Makes the document of a stage that the user begins by hand. */
export function createStageDocument(document: DocumentPlace & { stageId: string }) {
  const updatedAt = new Date().toISOString();
  const header = { stage: document.stageId, status: 'ready', source: 'manual-edited', updatedAt };
  return createDocument(document, headerOf(header));
}

/**
 * Fences the YAML between two --- lines and leaves an empty line, below which the text can begin.
 */
function headerOf(fields: Record<string, string>): string {
  return `---\n${serializeFrontmatterYaml(fields)}\n---\n\n`;
}

/**
 * `created: false` has two meanings: without an error the document was there already, with one the
 * check or the save failed. Callers must look at `error` to tell them apart.
 */
async function createDocument(
  { projectId, relativePath: path, episodeId }: DocumentPlace,
  content: string,
): Promise<{ created: boolean; error?: string }> {
  try {
    const found = await appBridge.file.exists({ projectId, path, episodeId });
    if (!found.success) return { created: false, error: found.error };
    if (found.data.exists) return { created: false };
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
  // A path for which structuredFileKind has no answer is opened as plain 'json'.
  return openDocument(document, structuredFileKind(document.relativePath) ?? 'json');
}

async function openDocument(document: DocumentToOpen, kind: string): Promise<boolean> {
  const { projectId, relativePath: path, episodeId, displayName: name, navigate } = document;
  // A rejected call becomes undefined, and is then treated like an answer without success.
  const answer = await appBridge.file.readFile({ path, projectId, episodeId }).catch(() => undefined);
  // Looked up after the read, so that text typed meanwhile counts. Unsaved text is reason enough
  // to open a file that cannot be read; its content is then the empty string.
  const isTyped = useUnsavedTexts.getState().keys.includes(textKey({ projectId, path, episodeId }));
  if (!answer?.success && !isTyped) return false;
  const content = answer?.success ? answer.data.content : '';
  showFile(projectId, { path, name, kind, content, savedContent: content, episodeId }, navigate);
  return true;
}

export function showFile(projectId: string, file: OpenedFile, navigate: NavigateFunction): void {
  // Another project may have been opened while the file was read.
  if (useProjectStore.getState().activeProject?.id !== projectId) return;
  // Set before navigating, so that the store already holds the file when the route changes.
  useProjectStore.getState().setOpenedFile(file);
  navigate(projectRoutes.file(projectId, file.path));
}

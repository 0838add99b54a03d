import type { MarkdownDocumentList } from '../../../common/project';

const NO_DOCUMENTS: MarkdownDocumentList = { documents: [], fileTimestamps: {} };

let cached: { projectId: string; list: MarkdownDocumentList } | undefined;
const requests = new Map<string, Promise<MarkdownDocumentList>>();

/** The Markdown documents of a project. The last list is kept until `invalidateMarkdownDocumentCache` drops it. */
export async function listProjectDocuments(projectId: string): Promise<MarkdownDocumentList> {
  if (cached?.projectId === projectId) return cached.list;
  const running = requests.get(projectId);
  if (running) return running.catch(() => NO_DOCUMENTS);
  const request = readDocuments(projectId);
  requests.set(projectId, request);
  // Dropped while it was read, the list may be older than the change that dropped it.
  const isCurrent = () => requests.get(projectId) === request;
  try {
    const list = await request;
    if (isCurrent() && list !== NO_DOCUMENTS) cached = { projectId, list };
    return list;
  } finally {
    if (isCurrent()) requests.delete(projectId);
  }
}

async function readDocuments(projectId: string): Promise<MarkdownDocumentList> {
  const answer = await appBridge.file.listMarkdownDocuments({ projectId });
  return answer.success ? answer.data : NO_DOCUMENTS;
}

/** Drops the kept list, of one project or of any; a list that is just being read is not kept either. */
export function invalidateMarkdownDocumentCache(projectId?: string): void {
  if (projectId === undefined || cached?.projectId === projectId) cached = undefined;
  if (projectId === undefined) requests.clear();
  else requests.delete(projectId);
}

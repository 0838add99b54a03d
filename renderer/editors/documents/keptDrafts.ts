import { t } from '../../language';
import { useToastStore } from '../../widgets';
import type { TextDocument } from './TextDocument';
import { fileSource, type TextSource } from './TextSource';

const FOLDER = '.drafts';
const WRITE_DELAY_MS = 200;

type Draft = Pick<TextDocument, 'content' | 'savedContent'>;

const waiting = new Map<string, Draft | undefined>();
let timer: ReturnType<typeof setTimeout> | undefined;
let isWarned = false;

/** Unsaved text as it was left when the window closed, the program ended or the machine stopped. */
export async function readDraft({ key }: TextSource): Promise<Draft | undefined> {
  try {
    return JSON.parse((await fileSource(draftFile(key)).read()) || 'null') ?? undefined;
  } catch {
    return undefined;
  }
}

/** Keeps unsaved text, or with none forgets it. Many changes in a row are written as one. */
export function keepDraft({ key }: TextSource, draft: Draft | undefined): void {
  waiting.set(key, draft);
  timer ??= setTimeout(writeDrafts, WRITE_DELAY_MS);
}

function writeDrafts(): void {
  clearTimeout(timer);
  timer = undefined;
  for (const [key, draft] of waiting) void writeDraft(key, draft);
  waiting.clear();
}

async function writeDraft(key: string, draft: Draft | undefined): Promise<void> {
  const file = draftFile(key);
  if (!draft) return void appBridge.file.delete(file).catch(() => {});
  try {
    await fileSource(file).write(JSON.stringify(draft));
    isWarned = false;
  } catch {
    // The text is still in the window: its user must know that it is nowhere else.
    if (!isWarned) useToastStore.getState().addToast({ message: t('fileEditor.draftNotKept') });
    isWarned = true;
  }
}

/** In a hidden folder of the project: what the browser keeps itself can be a minute old when it ends by force. */
function draftFile(key: string): { projectId: string; path: string } {
  const [projectId = '', ...names] = key.split(/[/\\:]+/);
  // A folder for each: a name of 80 Chinese characters leaves no room for an ending.
  return { projectId, path: [FOLDER, ...names, 'draft.json'].join('/') };
}

globalThis.addEventListener?.('pagehide', writeDrafts);

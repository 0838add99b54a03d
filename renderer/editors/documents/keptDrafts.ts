import { t } from '../../language';
import { dataOf, storeText } from '../../stores';
import { useToastStore } from '../../widgets';
import type { TextDocument } from './TextDocument';
import { fileSource, type TextSource } from './TextSource';

const FOLDER = '.drafts';
const WRITE_DELAY_MS = 200;

type Draft = Pick<TextDocument, 'content' | 'savedContent'>;

/** Changes that the disk does not hold yet: a text to keep, or none to forget it. */
const waiting = new Map<string, Draft | undefined>();
let isWriting = false;
let isWarned = false;

/** Unsaved text as it was left when the window closed, the program ended or the machine stopped. */
export async function readDraft({ key }: TextSource): Promise<Draft | undefined> {
  if (waiting.has(key)) return waiting.get(key);
  try {
    const kept = localStorage.getItem(spareName(key)) || (await fileSource(draftFile(key)).read());
    return JSON.parse(kept || 'null') ?? undefined;
  } catch {
    return undefined;
  }
}

/** Keeps unsaved text, or with none forgets it. Many changes in a row are written as one. */
export function keepDraft({ key }: TextSource, draft: Draft | undefined): void {
  waiting.set(key, draft);
  if (!isWriting) void writeWaiting();
}

/** One round after the other: on a slow disk the latest text must not wait behind all that came before it. */
async function writeWaiting(): Promise<void> {
  isWriting = true;
  while (waiting.size > 0) {
    await new Promise((resolve) => setTimeout(resolve, WRITE_DELAY_MS));
    await writeDrafts();
  }
  isWriting = false;
}

async function writeDrafts(): Promise<void> {
  await Promise.all(
    [...waiting].map(async ([key, draft]) => {
      if (draft) await writeDraft(key, draft);
      else await forgetDraft(key);
      if (waiting.get(key) === draft) waiting.delete(key);
    }),
  );
}

async function forgetDraft(key: string): Promise<void> {
  localStorage.removeItem(spareName(key));
  try {
    dataOf(await appBridge.file.delete(draftFile(key)), 'Failed to delete file');
  } catch {
    // The disk is away: when it is back, what was saved or discarded must not be.
    storeText(spareName(key), 'null');
  }
}

async function writeDraft(key: string, draft: Draft): Promise<void> {
  const text = JSON.stringify(draft);
  try {
    await fileSource(draftFile(key)).write(text);
    localStorage.removeItem(spareName(key));
    isWarned = false;
  } catch {
    // The project's disk is full or away. The browser may still lose what it keeps, so the user must know.
    storeText(spareName(key), text);
    if (!isWarned) useToastStore.getState().addToast({ message: t('fileEditor.draftNotKept') });
    isWarned = true;
  }
}

const spareName = (key: string) => `tessaloom-draft/${key}`;

/** In a hidden folder of the project: what the browser keeps itself can be a minute old when it ends by force. */
function draftFile(key: string): { projectId: string; path: string } {
  const [projectId = '', ...names] = key.split(/[/\\:]+/);
  // A folder for each: a name of 80 Chinese characters leaves no room for an ending.
  return { projectId, path: [FOLDER, ...names, 'draft.json'].join('/') };
}

globalThis.addEventListener?.('pagehide', () => void writeDrafts());

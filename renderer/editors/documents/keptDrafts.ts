import { tryParseJson } from '../../../common/json';
import { type ProjectFile, projectFile } from '../../../common/project';
import { t } from '../../language';
import { dataOf, storeText } from '../../stores';
import { useToastStore } from '../../widgets';
import { differenceOf, type TextDifference } from './differenceOf';
import type { TextDocument } from './TextDocument';
import { fileSource, type TextSource } from './TextSource';
import { hearTyping } from './untoldTyping';

const FOLDER = '.drafts';
const WRITE_DELAY_MS = 200;

type Draft = Pick<TextDocument, 'content' | 'savedContent'>;

/** Of a longer text only the change is written from its second draft on. */
const LONG_TEXT = 20_000;

/** The draft as a whole, which has a file of its own beside the last change to it. */
interface WholeDraft extends Draft {
  stamp: string;
}

interface DraftChange extends TextDifference {
  /** Of the whole draft that it changes. */
  stamp: string;
}

/** The whole drafts that this window has written. */
const wholes = new Map<string, WholeDraft>();

/** Changes that the disk does not hold yet: a text to keep, or none to forget it. */
const waiting = new Map<string, Draft | undefined>();
/** Those that are on their way to it. A page that ends has no time to send them again. */
const underWay = new Map<string, Draft | undefined>();
let isWriting = false;
let isWarned = false;

/** Unsaved text as it was left when the window closed, the program ended or the machine stopped. */
export async function readDraft({ key }: TextSource): Promise<Draft | undefined> {
  if (waiting.has(key)) return waiting.get(key);
  try {
    const spare = localStorage.getItem(spareName(key));
    if (spare) return JSON.parse(spare) ?? undefined;
    const read = async (name: string) => tryParseJson((await fileSource(draftFile(key, name)).read()) ?? '');
    const whole = (await read('draft')) as WholeDraft | undefined;
    if (!whole) return undefined;
    const { content, savedContent, stamp } = whole;
    const change = (await read('change')) as DraftChange | undefined;
    return {
      content: stamp && change?.stamp === stamp ? withChange(content, change) : content,
      savedContent,
    };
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
      if (underWay.has(key) && underWay.get(key) === draft) return;
      underWay.set(key, draft);
      if (draft) await writeDraft(key, draft);
      else await forgetDraft(key);
      if (underWay.get(key) === draft) underWay.delete(key);
      if (waiting.get(key) === draft) waiting.delete(key);
    }),
  );
}

async function forgetDraft(key: string): Promise<void> {
  localStorage.removeItem(spareName(key));
  wholes.delete(key);
  try {
    // Without its whole, a change that stays says nothing.
    for (const name of ['draft', 'change'])
      dataOf(await appBridge.file.delete(draftFile(key, name)), 'Failed to delete file');
  } catch {
    // The disk is away: when it is back, what was saved or discarded must not be.
    storeText(spareName(key), 'null');
  }
}

async function writeDraft(key: string, draft: Draft): Promise<void> {
  try {
    const whole = wholes.get(key);
    const change = whole && changeOf(whole, draft);
    if (change) await fileSource(draftFile(key, 'change')).write(JSON.stringify(change));
    else {
      const fresh = { ...draft, stamp: crypto.randomUUID() };
      wholes.delete(key);
      await fileSource(draftFile(key)).write(JSON.stringify(fresh));
      if (draft.content.length > LONG_TEXT) wholes.set(key, fresh);
    }
    localStorage.removeItem(spareName(key));
    isWarned = false;
  } catch {
    // The project's disk is full or away. The browser may still lose what it keeps, so the user must know.
    storeText(spareName(key), JSON.stringify(draft));
    if (!isWarned) useToastStore.getState().addToast({ message: t('fileEditor.draftNotKept') });
    isWarned = true;
  }
}

/** Nothing where the whole draft had better be written anew. */
function changeOf(whole: WholeDraft, { content, savedContent }: Draft): DraftChange | undefined {
  if (savedContent !== whole.savedContent) return undefined;
  const change = differenceOf(whole.content, content);
  return change.text.length > LONG_TEXT ? undefined : { stamp: whole.stamp, ...change };
}

function withChange(content: string, { start, end, text }: DraftChange): string {
  return content.slice(0, start) + text + content.slice(end);
}

const spareName = (key: string) => `tessaloom-draft/${key}`;

/** In a hidden folder of the project: what the browser keeps itself can be a minute old when it ends by force. */
function draftFile(key: string, name = 'draft'): ProjectFile {
  const [projectId = '', ...names] = key.split(/[/\\:]+/);
  // A folder for each: a name of 80 Chinese characters leaves no room for an ending.
  return projectFile(projectId, [FOLDER, ...names, `${name}.json`].join('/'));
}

globalThis.addEventListener?.('pagehide', () => {
  hearTyping();
  void writeDrafts();
});

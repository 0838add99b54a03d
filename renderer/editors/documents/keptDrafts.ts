import { t } from '../../language';
import { useToastStore } from '../../widgets';

const PREFIX = 'tessaloom-draft:';
const WRITE_DELAY_MS = 200;

interface Draft {
  content: string;
  savedContent: string;
}

const waiting = new Map<string, Draft | undefined>();
let timer: ReturnType<typeof setTimeout> | undefined;

/** Unsaved text as it was left when the window closed, the program ended or the machine stopped. */
export function readDraft(key: string): Draft | undefined {
  try {
    return JSON.parse(localStorage.getItem(PREFIX + key) ?? 'null') ?? undefined;
  } catch {
    return undefined;
  }
}

/** Keeps unsaved text, or with none forgets it. Many changes in a row are written as one. */
export function keepDraft(key: string, draft: Draft | undefined): void {
  waiting.set(key, draft);
  timer ??= setTimeout(writeDrafts, WRITE_DELAY_MS);
}

function writeDrafts(): void {
  clearTimeout(timer);
  timer = undefined;
  for (const [key, draft] of waiting) {
    try {
      if (draft) localStorage.setItem(PREFIX + key, JSON.stringify(draft));
      else localStorage.removeItem(PREFIX + key);
    } catch {
      // The store is full. The text is still in the window: its user must know that it is nowhere else.
      useToastStore.getState().addToast({ message: t('fileEditor.draftNotKept') });
    }
  }
  waiting.clear();
}

globalThis.addEventListener?.('pagehide', writeDrafts);

import { create } from 'zustand';
import { t } from '../language';
import { useToastStore } from './useToastStore';

const SHOWN_MS = 1500;

/** What was copied last, for as long as its button says so. */
const useLastCopy = create<{ text: string | undefined }>(() => ({ text: undefined }));
let expiry: ReturnType<typeof setTimeout> | undefined;

/** For a button that copies a text and answers in its own place. Only a refused clipboard shows a notice. */
export function useCopied(text: string): { isCopied: boolean; copy: () => Promise<void> } {
  const isCopied = useLastCopy((last) => last.text === text);
  return { isCopied, copy: () => copyText(text) };
}

async function copyText(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
  } catch {
    const message = t('editingLibrary.effects.slugCopyFailed');
    useToastStore.getState().addToast({ message, duration: 3000 });
    return;
  }
  clearTimeout(expiry);
  expiry = setTimeout(() => useLastCopy.setState({ text: undefined }), SHOWN_MS);
  useLastCopy.setState({ text });
}

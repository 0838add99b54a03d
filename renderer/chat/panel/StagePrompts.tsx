/*
 * Holds the two prompts that can follow an answer. One offers to write the answer into its stage's
 * document and handles the waiting and the error of that attempt; the other lists files that are
 * already written and lets each be opened. Neither touches a store: saving, opening and dismissing
 * are done by the callbacks passed in.
 */
import { FileText } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from '../../language';
import type { WrittenFile } from '../../stores';
import { Button, Notice } from '../../widgets';

interface WriteDocumentPromptProps {
  fileName: string;
  /**
   * Changes the question and the label of the first button, and adds the button for appending.
   * Without a document, writing is a plain confirmation.
   */
  exists: boolean;
  /** Answers why it was not written, if so. */
  onWrite: (mode?: 'append') => Promise<string | null>;
  /**
   * Called for cancel. After a successful write the caller of this prompt dismisses the message
   * itself, within `onWrite`.
   */
  onDismiss: () => void;
}

/** Whether an answer shall become its stage's document. Replacing one and adding to it look alike: no habit decides. */
export function WriteDocumentPrompt({ fileName, exists, onWrite, onDismiss }: WriteDocumentPromptProps) {
  const { t } = useTranslation();
  // Disables the three buttons during a write, so a second press cannot start another one or
  // cancel halfway.
  const [isWriting, setWriting] = useState(false);
  const [error, setError] = useState('');

  // No mode means the whole document is written anew; 'append' adds to it. The old error is
  // cleared first, so a retry does not run beneath the message of the previous attempt.
  async function write(mode?: 'append'): Promise<void> {
    setWriting(true);
    setError('');
    // Null, the sign of success, becomes the empty string, which hides the notice.
    setError((await onWrite(mode)) ?? '');
    setWriting(false);
  }

  return (
    <section className="write-prompt">
      <p>{t(exists ? 'chat.stageWrite.exists' : 'chat.stageWrite.confirm', { file: fileName })}</p>
      {error && <Notice tone="danger">{error}</Notice>}
      <p className="write-prompt__buttons">
        <Button disabled={isWriting} onClick={() => write()}>
          {t(isWriting ? 'chat.stageWrite.writing' : exists ? 'chat.stageWrite.replace' : 'common.confirm')}
        </Button>
        {exists && (
          <Button disabled={isWriting} onClick={() => write('append')}>
            {t('chat.stageWrite.append')}
          </Button>
        )}
        <Button tone="quiet" disabled={isWriting} onClick={onDismiss}>
          {t('common.cancel')}
        </Button>
      </p>
    </section>
  );
}

interface WrittenFilesPromptProps {
  /**
   * The path serves as React key, label and argument for opening, so each path should occur once.
   */
  files: readonly WrittenFile[];
  /**
   * Opening a file leaves the list in place, so several can be looked at in turn before it is
   * closed.
   */
  onOpen: (path: string) => void;
  onDismiss: () => void;
}

/** The files that the agent has written by itself. It only tells, so it is not amber. */
export function WrittenFilesPrompt({ files, onOpen, onDismiss }: WrittenFilesPromptProps) {
  const { t } = useTranslation();
  return (
    <section className="write-prompt write-prompt--told">
      <p>{t('chat.stageWrite.written')}</p>
      <ul>
        {files.map(({ filePath }) => (
          <li key={filePath} title={filePath}>
            <FileText size={14} aria-hidden />
            <span className="tl-one-line">{filePath}</span>
            <Button onClick={() => onOpen(filePath)}>{t('chat.stageWrite.view')}</Button>
          </li>
        ))}
      </ul>
      <p className="write-prompt__buttons">
        <Button tone="quiet" onClick={onDismiss}>
          {t('common.close')}
        </Button>
      </p>
    </section>
  );
}

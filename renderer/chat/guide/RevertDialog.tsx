/*
 * Asks how far a revert should reach, carries it out through the chat store and then offers the
 * message's text as a draft. The local state moves from asking to working and ends in either
 * failed or the closing of the dialog. The draft is touched only after the store has reported
 * success.
 */
import { RadioGroup } from 'radix-ui';
import { useState } from 'react';
import type { ChatMessage } from '../../../common/chat';
import { useTranslation } from '../../language';
import { getMessageText, type RevertScope, stripAttachmentBlock, useChatSessionStore } from '../../stores';
import { Button, Dialog, Notice } from '../../widgets';
import './RevertDialog.css';

/**
 * Each labelKey serves twice: 'guide.revertAll' names the choice and 'guide.revertAllDesc'
 * explains it. A new scope therefore needs both texts.
 */
const SCOPES: { scope: RevertScope; labelKey: string }[] = [
  { scope: 'orchestrator-only', labelKey: 'guide.revertOrchestratorOnly' },
  { scope: 'all', labelKey: 'guide.revertAll' },
];

/** Takes the talk back to one of the user's messages, whose text returns to the composer. */
export function RevertDialog({ message, onClose }: { message: ChatMessage; onClose: () => void }) {
  const { t } = useTranslation();
  const [scope, setScope] = useState<RevertScope>('all');
  // Only 'working' disables the button, which prevents a second revert meanwhile. After 'failed'
  // the dialog stays open and the user can try again.
  const [state, setState] = useState<'asking' | 'working' | 'failed'>('asking');

  async function revert(): Promise<void> {
    setState('working');
    const { revertOrchestratorMessage, prepareDraft } = useChatSessionStore.getState();
    // A falsy result ends here, so a failed revert leaves the draft as it was and the notice
    // appears.
    if (!(await revertOrchestratorMessage(message.id, scope))) return setState('failed');
    // The attachment block is not meant for the composer, so it is cut off along with trailing
    // blanks. A message that consisted of attachments alone leaves no text, and then the present
    // draft stays.
    const text = stripAttachmentBlock(message.content || getMessageText(message)).trimEnd();
    if (text) prepareDraft(text);
    onClose();
  }

  return (
    <Dialog
      title={t('guide.revertConfirmTitle')}
      onClose={onClose}
      footer={
        <>
          <Button tone="danger" disabled={state === 'working'} onClick={revert}>
            {t('chat.revert')}
          </Button>
          <Button onClick={onClose}>{t('chat.cancel')}</Button>
        </>
      }
    >
      <RadioGroup.Root
        className="revert-scopes"
        aria-label={t('guide.revertConfirmTitle')}
        value={scope}
        onValueChange={(value) => setScope(value as RevertScope)}
      >
        {SCOPES.map(({ scope: value, labelKey }) => (
          <RadioGroup.Item key={value} value={value} className="revert-scope">
            <i aria-hidden />
            <span>
              <b>{t(labelKey)}</b>
              <small>{t(`${labelKey}Desc`)}</small>
            </span>
          </RadioGroup.Item>
        ))}
      </RadioGroup.Root>
      <p className="tl-dialog__text">{t('guide.revertKeeps')}</p>
      {state === 'failed' && <Notice tone="danger">{t('guide.revertFailed')}</Notice>}
    </Dialog>
  );
}

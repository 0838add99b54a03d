/*
 * Lets the user read and change the instructions of one agent. The editor shows the typed text, or
 * else the stored one, which is merged from the user's own and the default instructions. Closing,
 * resetting and leaving the window each call hearTyping first, then read the latest text from a
 * ref and save through one function. That function turns a failure into a message, so the dialog
 * can stay open with the text still in it.
 */
import { Maximize2, Minimize2 } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { messageOf } from '../../../../common/errors';
import { type AgentDefinition, mergeInstructions } from '../../../../common/instructions';
import { agentConfigOf, hasFixedInstructions, ownInstructionsOf } from '../../../../common/settings';
import { hearTyping, MarkdownEditor } from '../../../editors';
import { useTranslation } from '../../../language';
import { saveAgentConfig, useSettingsStore } from '../../../stores';
import { Button, Dialog, joinClassNames, Notice } from '../../../widgets';
import { AgentPersonaThumb } from './AgentPersonaThumb';

interface AgentConfigModalProps {
  agent: AgentDefinition;
  name: string;
  onClose: () => void;
}

/** The instructions of an agent. What was typed is kept when the dialog closes, and holds from the agent's next run. */
export function AgentConfigModal({
  agent: { id, defaultInstructions },
  name,
  onClose,
}: AgentConfigModalProps) {
  const { t } = useTranslation();
  const isFixed = hasFixedInstructions(id);
  const configs = useSettingsStore(({ settings }) => settings?.agentConfigs);
  const [typed, setTyped] = useState<string>();
  // The same text as the state, but readable at once. A function that calls hearTyping still sees
  // the typed value of its own render, so it has to read this ref afterwards.
  const latest = useRef(typed);
  /** What the last reset has taken away. */
  const [before, setBefore] = useState<Parameters<typeof saveAgentConfig>[1]>();
  const [failure, setFailure] = useState<string>();
  const [isExpanded, setExpanded] = useState(false);

  const own = ownInstructionsOf(configs, id);
  /** A copy of an earlier version doesn't say what in it is the user's. */
  const isOlder = own !== undefined && own.base === undefined;
  const stored = mergeInstructions(own, defaultInstructions);
  // Undefined means that nothing was typed, which is not the same as an emptied editor, whose text
  // is "".
  const text = typed ?? stored;
  /** An emptied editor still has a line. */
  const isEmpty = text.trim() === '';

  // Sets ref and state together, as they must not drift apart. Undefined puts the editor back to
  // the stored text.
  function type(next: string | undefined) {
    latest.current = next;
    setTyped(next);
  }

  async function keep(
    change: Parameters<typeof saveAgentConfig>[1],
    options?: { asItWas: boolean },
  ): Promise<boolean> {
    // Never throws: callers go by the returned boolean. A success also clears the message of an
    // earlier failure.
    try {
      await saveAgentConfig({ id, defaultInstructions }, change, options);
      setFailure(undefined);
      return true;
    } catch (error) {
      setFailure(t('settings.agentNotSaved', { reason: messageOf(error) }));
      return false;
    }
  }

  /** False when it could not be kept. */
  async function keepTyped(): Promise<boolean> {
    hearTyping();
    const now = latest.current;
    // Opening and closing without a change saves nothing, and neither does typing something and
    // taking it back.
    const isChanged = now !== undefined && now !== stored;
    // Blank text is saved as no instructions at all. Other text is kept as typed, with its outer
    // spaces.
    const instructions = now?.trim() ? now : undefined;
    // The agent's other settings are spread in first, so that saving the text doesn't drop them.
    return !isChanged || (await keep({ ...agentConfigOf(configs, id), instructions }));
  }

  // The window may go with the dialog in it. It says so twice.
  const last = useRef<string | undefined>(undefined);
  // Has no dependency list on purpose: the listener is set anew after each render, so it works
  // with the current settings and stored text. The ref outlives those renders and remembers the
  // text last handled, so a second event with the same text does nothing. Both refs start as
  // undefined, so an untouched dialog saves nothing either.
  useEffect(() => {
    const keepLast = () => {
      hearTyping();
      if (latest.current === last.current) return;
      last.current = latest.current;
      void keepTyped();
    };
    addEventListener('pagehide', keepLast);
    return () => removeEventListener('pagehide', keepLast);
  });

  async function close() {
    // Stays open when saving fails. The footer then has a discard button, which calls onClose
    // directly and skips the saving.
    if (await keepTyped()) onClose();
  }

  async function reset() {
    hearTyping();
    const instructions = latest.current ?? stored;
    // Gathered before anything is cleared, with text not saved yet included. An older copy keeps
    // its missing base, so that it is still known as older after an undo.
    const replaced = {
      ...agentConfigOf(configs, id),
      instructions,
      base: isOlder ? undefined : defaultInstructions,
    };
    // When the reset can't be saved, the typed text stays in the editor.
    if (!(await keep(undefined))) return;
    type(undefined);
    // Undo is offered when there is something to bring back: blank text, or text equal to the
    // default, leaves nothing to undo.
    setBefore(instructions.trim() && instructions !== defaultInstructions ? replaced : undefined);
  }

  async function undoReset() {
    // On failure the replaced settings are kept, so undo can be pressed again. The button hides
    // once something is typed, so undo doesn't compete with newer text.
    if (await keep(before, { asItWas: true })) setBefore(undefined);
  }

  return (
    <Dialog
      title={
        <span className="agent-dialog__title">
          <AgentPersonaThumb agentId={id} size={isExpanded ? 40 : 56} />
          <span>
            {name}
            <small>{id}</small>
          </span>
        </span>
      }
      className={joinClassNames('agent-dialog', isExpanded && 'agent-dialog--expanded')}
      width={820}
      mustAnswer={isExpanded}
      onEscape={isExpanded ? () => setExpanded(false) : undefined}
      onClose={() => void close()}
      footer={
        <>
          {!isFixed && (
            <Button className="agent-dialog__reset" onClick={() => void reset()}>
              {t('settings.agentResetDefaults')}
            </Button>
          )}
          {before !== undefined && typed === undefined && (
            <Button tone="quiet" onClick={() => void undoReset()}>
              {t('settings.agentUndoReset')}
            </Button>
          )}
          <span className="agent-dialog__count tl-figures" aria-live="polite">
            {t('settings.agentCharCount', { count: isEmpty ? 0 : text.length })} ·{' '}
            {t('settings.agentLineCount', { count: isEmpty ? 0 : text.split('\n').length })}
          </span>
          {failure && (
            <Button tone="quiet" onClick={onClose}>
              {t('fileEditor.discard')}
            </Button>
          )}
          <Button tone="primary" onClick={() => void close()}>
            {t('common.close')}
          </Button>
        </>
      }
    >
      <div className="agent-dialog__label">
        <h3>{t('settings.agentInstructions')}</h3>
        <small>{t(isFixed ? 'settings.agentFixed' : 'settings.agentHolds')}</small>
        <Button tone="quiet" onClick={() => setExpanded(!isExpanded)}>
          {isExpanded ? <Minimize2 size={16} /> : <Maximize2 size={16} />}
          {t(isExpanded ? 'settings.agentCollapseEditor' : 'settings.agentExpandEditor')}
        </Button>
      </div>
      {isOlder && <Notice>{t('settings.agentOlderCopy')}</Notice>}
      {failure && <Notice tone="danger">{failure}</Notice>}
      <div className="agent-dialog__text">
        <MarkdownEditor content={text} readOnly={isFixed} onChange={type} />
      </div>
    </Dialog>
  );
}

/*
 * Shows one remembered message, with its stored content parsed into a text and a list of tool
 * calls. The role decides how the text is drawn: system text folds away, user text stays plain,
 * and the assistant's is rendered as Markdown. Tool calls follow the text for any role, each with
 * its own fold. Which parts are open is local state and starts closed on each mount.
 */
import { ChevronRight, Wrench } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { ThreadMessage } from '../../../bridge';
import { useTranslation } from '../../language';
import { CopyText, MarkdownView } from '../../widgets';
import { parseStoredMessageContent, type ToolInvocation } from './storedContent';

const PREVIEW_LENGTH = 80;
/**
 * Stands both in the list of known ends and in the test that marks a call as failed, so the two
 * cannot drift apart.
 */
const FAILED = 'error';

const ROLES = ['user', 'assistant'];
/**
 * The states that have a translation. One added here needs a text under "status." as well.
 */
const CALL_ENDS = ['complete', FAILED, 'declined', 'skipped', 'interrupted'];

/** One message as the agents remember it: who and when at the left, then what was said and done. */
export function MemoryMessageCard({ message, isFirst }: { message: ThreadMessage; isFirst: boolean }) {
  const { t, language } = useTranslation();
  // A role outside the list is treated as system, which keeps the translation key and the choice
  // of layout below within three known cases.
  const role = ROLES.includes(message.role) ? message.role : 'system';
  // Parsing is repeated only when the content changes, not when the card is drawn again for
  // another reason.
  const { text, toolInvocations } = useMemo(
    () => parseStoredMessageContent(message.content),
    [message.content],
  );
  const time = new Date(message.createdAt);
  return (
    <article className="memory-message" data-role={role} data-first={isFirst || undefined}>
      <header>
        <b>{t(`settings.memory.message.role.${role}`)}</b>
        <time className="tl-figures" dateTime={message.createdAt} title={time.toLocaleString(language)}>
          {time.toLocaleTimeString(language, {
            hour: '2-digit',
            minute: '2-digit',
            second: '2-digit',
            hourCycle: 'h23',
          })}
        </time>
      </header>
      <div className="memory-message__body">
        {role === 'system' ? (
          <SystemText text={text} />
        ) : role === 'user' ? (
          text && <p className="memory-message__text">{text}</p>
        ) : (
          <MarkdownView content={text} />
        )}
        {toolInvocations.map((call, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: what is remembered does not change
          <ToolCall key={place} call={call} />
        ))}
      </div>
      <CopyText
        text={message.id}
        label={t('settings.memory.message.copyId')}
        done={t('settings.memory.session.idCopied')}
      />
    </article>
  );
}

/**
 * Folded, it shows the start of the text inside the button; opened, the preview gives way to the
 * whole text below. Short texts fold in the same way.
 */
function SystemText({ text }: { text: string }) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(false);
  // A text of 80 characters is shown whole without dots, while one of 81 loses its last character
  // to "…".
  const isLong = text.length > PREVIEW_LENGTH;
  return (
    <>
      <button
        type="button"
        className="memory-message__more"
        aria-expanded={isOpen}
        aria-label={t(`settings.memory.message.${isOpen ? 'collapseSystem' : 'expandSystem'}`)}
        onClick={() => setOpen(!isOpen)}
      >
        <ChevronRight size={14} />
        {!isOpen && (
          <span className="tl-one-line">
            {text.slice(0, PREVIEW_LENGTH)}
            {isLong && '…'}
          </span>
        )}
      </button>
      {isOpen && <p className="memory-message__text">{text}</p>}
    </>
  );
}

/**
 * The head gives name and state, and the details are turned into JSON only while open. An output
 * of null is still printed as an output; undefined leaves that part out.
 */
function ToolCall({ call }: { call: ToolInvocation }) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(false);
  const { status, input, output } = call;
  const text = (key: string, values?: Record<string, string>) => t(`settings.memory.message.${key}`, values);
  // An empty name falls back, too, not just a missing one.
  const toolName = call.toolName || text('unknownTool');
  // A known state is translated, an unknown one appears as it was stored, and without one the
  // brackets are left out.
  const state = status && CALL_ENDS.includes(status) ? text(`status.${status}`) : status;
  return (
    <div className="memory-tool">
      <button
        type="button"
        className="memory-message__more"
        aria-expanded={isOpen}
        aria-label={text('toolCall', { name: toolName })}
        onClick={() => setOpen(!isOpen)}
      >
        <ChevronRight size={14} />
        <Wrench size={14} />
        <code>{toolName}</code>
        {state && <span data-failed={status === FAILED || undefined}>({state})</span>}
      </button>
      {isOpen && (
        <dl className="tl-well">
          <dt>{text('input')}:</dt>
          <dd>
            <pre>{JSON.stringify(input, null, 2)}</pre>
          </dd>
          {output !== undefined && (
            <>
              <dt>{text('output')}:</dt>
              <dd>
                <pre>{JSON.stringify(output, null, 2)}</pre>
              </dd>
            </>
          )}
        </dl>
      )}
    </div>
  );
}

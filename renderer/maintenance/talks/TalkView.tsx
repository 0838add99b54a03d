/*
 * Shows the messages of the thread selected in the memory store. The states are tried in a fixed
 * order: loading, failure, nothing to show, and then the talk itself. Retrying selects the same
 * thread again.
 */
import { MessagesSquare } from 'lucide-react';
import { useTranslation } from '../../language';
import { useMemoryStore } from '../../stores';
import { Button, EmptyState, RowsInSight, Waiting } from '../../widgets';
import { MemoryMessageCard } from './MemoryMessageCard';
import { deriveThreadTitle } from './threadTitles';

/** What was said in the chosen thread. */
export function TalkView() {
  const { t, language } = useTranslation();
  const { selectedSessionThreadId: threadId, sessionThreads, messages } = useMemoryStore();
  const { sessionMessagesLoading, messagesError, selectSessionThread } = useMemoryStore();
  const text = (key: string) => t(`settings.memory.session.${key}`);
  // May find nothing, so the heading falls back to the first 12 characters of the id.
  const thread = sessionThreads.find(({ id }) => id === threadId);

  // Comes before the messages are looked at, so that whatever the store still holds is not shown
  // under a newly chosen thread.
  if (threadId && sessionMessagesLoading) {
    return (
      <div className="session-talk">
        <Waiting className="session-talk__state">{text('loadingMessages')}</Waiting>
      </div>
    );
  }
  if (threadId && messagesError) {
    return (
      <div className="session-talk">
        <EmptyState
          title={text('failedLoad')}
          text={messagesError}
          action={<Button onClick={() => selectSessionThread(threadId)}>{text('retry')}</Button>}
        />
      </div>
    );
  }
  // A thread without messages looks the same as no thread chosen. Below this point threadId is a
  // string.
  if (!threadId || messages.length === 0) {
    return (
      <div className="session-talk">
        <EmptyState icon={<MessagesSquare />} title={text('selectThread')} />
      </div>
    );
  }
  // The section is keyed by the thread: another one mounts it anew, and no opened message or
  // scroll position is carried over.
  return (
    <div className="session-talk">
      <header>
        <h3 className="tl-one-line">{(thread && deriveThreadTitle(thread)) || threadId.slice(0, 12)}</h3>
        <span className="tl-figures">
          {t('settings.memory.session.messages', { count: messages.length.toLocaleString(language) })}
        </span>
      </header>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: arrow keys move through the text */}
      <section key={threadId} className="session-talk__messages" tabIndex={0} aria-label={text('threads')}>
        <RowsInSight rows={messages} keyOf={({ id }) => id} height={120}>
          {(message, position) => <MemoryMessageCard message={message} isFirst={position === 0} />}
        </RowsInSight>
      </section>
    </div>
  );
}

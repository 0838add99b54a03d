/*
 * Shows how full the model's context is, as a ring with a percentage that opens a popover with the
 * share of each category. Pill and popover read the same estimate, loading flag and error from the
 * chat session store. A count is requested when a project is there to be counted, when the popover
 * opens and from the retry button; the result comes back through the store, not as a return value.
 * Until there is an estimate or an error, the pill shows an empty ring without a number.
 */
import { X } from 'lucide-react';
import { Popover } from 'radix-ui';
import { type CSSProperties, useEffect } from 'react';
import { CONTEXT_CATEGORIES, type ContextCategory, type ContextUsageEstimate } from '../../../common/chat';
import { useTranslation } from '../../language';
import { getMessageText, selectIsChatBusy, useChatSessionStore } from '../../stores';
import { Button, IconButton, Spinner } from '../../widgets';
import {
  contextBarSegments,
  contextPercent,
  estimateTokens,
  formatTokenCount,
  tokensOfMessages,
} from './contextUsage';
import './ContextUsagePill.css';

/**
 * Shared by the bar and the list, so a category has the same colour in both. The Record type makes
 * a category without a colour a type error.
 */
const COLORS: Record<ContextCategory, string> = {
  systemPrompt: 'var(--context-usage-system)',
  toolDefinitions: 'var(--context-usage-tools)',
  rules: 'var(--context-usage-rules)',
  skills: 'var(--context-usage-skills)',
  mcpTools: 'var(--context-usage-mcp)',
  subagentDefinitions: 'var(--context-usage-subagents)',
  conversation: 'var(--context-usage-conversation)',
};

/** How full the orchestrator's memory is; more of it on demand. */
export function ContextUsagePill() {
  const { t } = useTranslation();
  const percent = useContextPercent();
  // Without a percentage the label is the bare title, so an unknown count is not announced as 0
  // percent, though the ring is drawn empty.
  const label =
    percent === undefined ? t('chat.contextUsage.title') : t('chat.contextUsage.pill', { percent });
  return (
    <Popover.Root onOpenChange={(isOpen) => isOpen && askForEstimate()}>
      <Popover.Trigger asChild>
        <Button tone="quiet" className="tl-figures" aria-label={label} title={label}>
          <ContextUsageRing percent={percent ?? 0} />
          <span className="context-usage__percent">{percent !== undefined && `${percent}%`}</span>
        </Button>
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Content
          className="tl-menu context-usage"
          align="end"
          side="top"
          sideOffset={8}
          collisionPadding={8}
          aria-label={t('chat.contextUsage.title')}
        >
          <header className="context-usage__head">
            <h3>{t('chat.contextUsage.title')}</h3>
            <Popover.Close asChild>
              <IconButton label={t('common.close')}>
                <X size={14} />
              </IconButton>
            </Popover.Close>
          </header>
          <ContextUsageBody />
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}

/**
 * Reads the store at the moment of the call, so it serves effects and event handlers alike. The
 * promise is dropped; the outcome shows in the store's loading, error and estimate fields.
 */
function askForEstimate(): void {
  void useChatSessionStore.getState().estimateContextUsage();
}

/**
 * What the main process counts when the project is opened and after each reply. The visible talk alone is a small part
 * of it, and stands in only when that fails.
 */
function useContextPercent(): number | undefined {
  // The value exists to change when a new count is due. With an estimate at hand it goes from the
  // project id to null when a reply starts and back to the id when it ends, and that return sets
  // off the effect below. With no estimate yet, it is the id even during a reply, unless the chat
  // is being reattached.
  const countedFor = useChatSessionStore((chat) => {
    // Whoever comes into a running reply has no earlier count to look at.
    const canWait = chat.isReattachingOrchestrator || chat.contextUsageEstimate !== null;
    return canWait && selectIsChatBusy(chat) ? null : chat.projectId;
  });
  // Null means wait, or no project, and asks for nothing.
  useEffect(() => {
    if (countedFor) askForEstimate();
  }, [countedFor]);
  // Gives a plain number or undefined, so a keystroke that leaves the number as it is does not
  // draw the pill again. The estimate is tried first, which spares counting the messages on each
  // change of the store.
  return useChatSessionStore(
    ({
      contextUsageEstimate: estimate,
      contextUsageError,
      orchestratorMessages,
      draftInput,
      attachments,
    }) => {
      if (estimate) return estimate.percentFull;
      if (!contextUsageError) return undefined;
      const said = tokensOfMessages(orchestratorMessages, getMessageText);
      // The draft and the names of the attachments are counted too, though they are not sent yet;
      // the contents of the files are not.
      const typed = [draftInput, ...attachments.map(({ name }) => name)].join('\n');
      return contextPercent(said + estimateTokens(typed));
    },
  );
}

function ContextUsageBody() {
  const { t } = useTranslation();
  const estimate = useChatSessionStore((chat) => chat.contextUsageEstimate);
  const isLoading = useChatSessionStore((chat) => chat.contextUsageLoading);
  const error = useChatSessionStore((chat) => chat.contextUsageError);
  // The spinner is for the first count. During a later one the old figures stay in view.
  if (isLoading && !estimate) {
    return (
      <p className="context-usage__note">
        <Spinner /> {t('chat.contextUsage.loading')}
      </p>
    );
  }
  // Comes before the estimate, so after a failed recount the popover shows the error even where
  // the pill still has its older percentage.
  if (error) {
    return (
      <p className="context-usage__note" role="alert">
        {t('chat.contextUsage.error')}
        <Button onClick={askForEstimate}>{t('chat.contextUsage.retry')}</Button>
      </p>
    );
  }
  return estimate && <ContextUsageBreakdown estimate={estimate} />;
}

function ContextUsageBreakdown({ estimate }: { estimate: ContextUsageEstimate }) {
  const { t } = useTranslation();
  const { percentFull: percent, totalTokens, limitTokens, breakdown } = estimate;
  // The list follows the fixed order of the categories rather than that of the breakdown; a
  // category missing from the breakdown is shown with 0.
  const tokens = new Map(breakdown.map((entry) => [entry.category, entry.tokens]));
  return (
    <>
      <p className="context-usage__total tl-figures">
        <b>{t('chat.contextUsage.percentFull', { percent })}</b>
        {t('chat.contextUsage.summary', {
          used: formatTokenCount(totalTokens),
          limit: formatTokenCount(limitTokens),
        })}
      </p>
      <div className="context-usage__bar" aria-hidden>
        {contextBarSegments(estimate).map(({ category, widthPercent }) => (
          <i key={category} style={{ width: `${widthPercent}%`, background: COLORS[category] }} />
        ))}
      </div>
      <ul className="context-usage__list tl-figures">
        {CONTEXT_CATEGORIES.map((category) => (
          <li key={category} style={{ '--category': COLORS[category] } as CSSProperties}>
            {t(`chat.contextUsage.category.${category}`)}
            <span>{formatTokenCount(tokens.get(category) ?? 0)}</span>
          </li>
        ))}
      </ul>
    </>
  );
}

const RADIUS = 4.5;
/**
 * The circumference, about 28.27. It is the length of the one dash that draws the arc, so it must
 * follow the radius.
 */
const ROUND = 2 * Math.PI * RADIUS;

/**
 * The dash is as long as the circle and is pushed back by the unused part: at 25 percent the
 * offset is about 21.2, which leaves 7.07 visible. The percentage is clamped because a value above
 * 100 would make the offset negative and open a gap at the start. The rotation moves that start
 * from three o'clock to the top.
 */
function ContextUsageRing({ percent }: { percent: number }) {
  const circle = { cx: 6, cy: 6, r: RADIUS, fill: 'none', stroke: 'currentColor', strokeWidth: 1.25 };
  return (
    <svg width={14} height={14} viewBox="0 0 12 12" aria-hidden>
      <circle {...circle} opacity={0.3} />
      <circle
        {...circle}
        strokeDasharray={ROUND}
        strokeDashoffset={ROUND * (1 - Math.min(100, Math.max(0, percent)) / 100)}
        transform="rotate(-90 6 6)"
      />
    </svg>
  );
}

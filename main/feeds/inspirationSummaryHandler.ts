/*
 * Makes the scheduled task that reports on the feed entries of a lookback window. A run measures
 * the window back from now, fetches its entries with patience for a silent server, and numbers
 * them into one text for the chat model. The model's answer becomes the body of the report, with
 * the entries as its sources. The outside calls and the pause are options with defaults, and no
 * state is kept between runs.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { InspirationEntry } from '../../common/feeds';
import type { InspirationSummaryConfig } from '../../common/schedule';
import { cutText, stripTags } from '../../common/text';
import { withGateway } from '../generation';
import { NewApiService } from '../remote';
import { translateMain } from '../requests';
import type { ScheduledTaskHandler } from '../schedule';
import { getModelSettings, modelService } from '../settings';
import { isLostAnswer } from '../tasks';
import { inspirationEntriesService } from './InspirationEntriesService';
import { FeedServerSilent } from './minifluxRequest';

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;
const LONGEST_EXCERPT = 200;
/** A computer that has just woken up has its clock before its network. */
const PATIENCE_MS = 2 * 60_000;

interface Options {
  fetchAllInWindow?: typeof inspirationEntriesService.fetchAllInWindow;
  completeChat?: (system: string, user: string, model: string, signal: AbortSignal) => Promise<string>;
  resolveChatModel?: () => Promise<string>;
  /** Between two attempts to reach the feeds. */
  pauseMs?: number;
}

/** Has the chat model write a report of what the user's feeds have brought. */
export function createInspirationSummaryHandler({
  fetchAllInWindow = (window) => inspirationEntriesService.fetchAllInWindow(window),
  completeChat = askGateway,
  resolveChatModel = chosenChatModel,
  pauseMs = 5000,
}: Options = {}): ScheduledTaskHandler {
  return {
    type: 'inspiration-summary',
    async run({ task, signal }) {
      const periodEnd = Date.now();
      const periodStart = periodEnd - lengthOf(task.config.lookback);
      // The fetch counts in seconds. Rounding down moves the start back by less than a second, so
      // nothing inside the window is lost; the report keeps the exact milliseconds.
      const publishedAfterSec = Math.floor(periodStart / 1000);
      const { scope } = task.config;
      const { entries, isCut } = await askPatiently(
        () => fetchAllInWindow({ publishedAfterSec, scope, signal }),
        pauseMs,
        signal,
      );
      // A date that cannot be parsed gives NaN, and such an entry is passed over. Searching from
      // the end finds the oldest day only while the list runs from newest to oldest.
      const oldest = entries.findLast(({ published_at }) => Date.parse(published_at));
      const since = isCut && oldest ? formatDay(new Date(oldest.published_at)) : undefined;
      // A function, so that an empty window neither looks up a model nor asks one, and gets its
      // report even where no chat model is set.
      const write = async () => {
        const system = task.prompt.trim() || translateMain('inspiration.dailyReports.prompt');
        const text = await completeChat(
          system,
          listEntries(entries, since),
          await resolveChatModel(),
          signal,
        );
        return since ? `> ${translateMain('inspiration.dailyReports.cut', { day: since })}\n\n${text}` : text;
      };
      return {
        entryCount: entries.length,
        report: {
          title: `${formatDay(new Date(periodEnd))} ${task.name.trim() || translateMain('inspiration.dailyReports.untitled')}`,
          contentMd:
            entries.length > 0 ? await write() : translateMain('inspiration.dailyReports.nothingNew'),
          periodStart,
          periodEnd,
          sources: entries.map(({ feed, title, url }) => ({
            feedTitle: feed?.title?.trim() || 'Unknown',
            title: title?.trim() || url,
            url,
          })),
        },
      };
    },
  };
}

export const inspirationSummaryHandler = createInspirationSummaryHandler();

function lengthOf({ value, unit }: InspirationSummaryConfig['lookback']): number {
  // At least one whole unit: 0 or 0.5 gives one, and 2.9 days gives 2 days, or 172,800,000 ms. Any
  // unit other than 'days' counts as hours.
  return Math.max(1, Math.floor(value)) * (unit === 'days' ? DAY_MS : HOUR_MS);
}

async function askPatiently<Answer>(
  ask: () => Promise<Answer>,
  pauseMs: number,
  signal: AbortSignal,
): Promise<Answer> {
  // Checked only before a pause, so a running attempt may outlast it. With pauses of 5 s and
  // attempts that fail after 30 s, they start at 0, 35, 70 and 105 s, and the fourth failure is
  // thrown.
  const end = Date.now() + PATIENCE_MS;
  for (;;) {
    try {
      return await ask();
    } catch (error) {
      const mayPass = error instanceof FeedServerSilent || isLostAnswer(error);
      if (signal.aborted || !mayPass || Date.now() + pauseMs > end) throw error;
    }
    // Outside the try: an abort during the pause rejects here and leaves the loop at once.
    await sleep(pauseMs, undefined, { signal });
  }
}

/** `since` is the day of the oldest one, where older ones had no room. */
function listEntries(entries: InspirationEntry[], since?: string): string {
  // The sources of the report keep this order, so number 3 in the model's list is the third
  // source.
  const listed = entries.map(({ feed, title, published_at, url, content }, index) =>
    [
      `${index + 1}. [${feed?.title || 'Unknown'}] ${title}`,
      `   时间: ${published_at}`,
      `   链接: ${url}`,
      `   摘要: ${excerptOf(content ?? '')}`,
    ].join('\n'),
  );
  const extent = since ? `，只含 ${since} 以来的，更早的没有列出` : '';
  return [`共 ${entries.length} 篇文章${extent}：`, ...listed].join('\n\n');
}

/** A long article begins with the tags of its pictures, which would leave no room for its words. */
function excerptOf(content: string): string {
  const text = content.replace(/\s+/g, ' ');
  if (text.length <= LONGEST_EXCERPT) return text;
  // Tags go before the cut, so that they use up none of the length; the gaps they leave are then
  // closed to single spaces.
  return cutText(stripTags(text, ' ').replace(/\s+/g, ' ').trim(), LONGEST_EXCERPT);
}

function formatDay(date: Date): string {
  // Months count from 0, hence the 1 added below; 5 March 2024 gives 2024-03-05, by the local
  // clock and not UTC.
  const twoDigits = (number: number) => String(number).padStart(2, '0');
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

async function chosenChatModel(): Promise<string> {
  const model = await modelService.resolveModelSetting('chatModel', await getModelSettings());
  if (!model) throw new Error('No chat model configured. Please set chatModel in Settings.');
  return model;
}

/** Costs little: one that the end of the program cuts off is asked again, and quitting does not wait for it. */
function askGateway(system: string, user: string, model: string, signal: AbortSignal): Promise<string> {
  return withGateway(({ baseUrl, apiKey }) =>
    new NewApiService(baseUrl, apiKey).completeChat(system, user, model, signal),
  );
}

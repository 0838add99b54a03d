/*
 * Sums up the use of a key from two sources asked side by side: the totals of its token and the
 * records of the last seven days. `readUsage` fetches both, and `normalizeUsageData` groups the
 * records by UTC day and by model without further requests. Amounts pass through `extractNumber`,
 * so a missing or garbled one cannot spoil a sum.
 */
import type { GatewayUsageSummary } from '../../../common/account';
import { isPlainObject } from '../../../common/json';
import type { GatewayRequests } from './GatewayRequests';

type Fields = Record<string, unknown>;
const DAY_MS = 86_400_000;

/** What a key has used in all and in the last week. A source that fails counts as empty. */
export async function readUsage(gateway: GatewayRequests): Promise<GatewayUsageSummary> {
  // One moment serves both the query and the grouping, so they agree on what today is even around
  // midnight.
  const now = Date.now();
  // Each source catches its own failure; otherwise `Promise.all` would throw away the good answer
  // with the bad one.
  const [token, daily] = await Promise.all([
    gateway
      .send('/api/usage/token/', { label: 'Get usage request', fallback: 'New API get usage failed' })
      .then((response) => response.json())
      .catch(() => ({})),
    fetchDailyUsageData(gateway, Math.floor(now / 1000)).catch(() => []),
  ]);
  return normalizeUsageData(token ?? {}, daily, now);
}

async function fetchDailyUsageData(gateway: GatewayRequests, now: number): Promise<Fields[]> {
  // The service counts in seconds here, and 604 800 of them are seven days.
  const week = new URLSearchParams({ start_timestamp: String(now - 604_800), end_timestamp: String(now) });
  const response = await gateway.send(`/api/data/self?${week}`, {
    label: 'Get daily usage data',
    fallback: 'Get daily usage data',
    anyStatus: true,
  });
  const answer = await response.json();
  return answer?.success === true && Array.isArray(answer.data) ? answer.data : [];
}

function normalizeUsageData(answer: Fields, daily: Fields[], now: number): GatewayUsageSummary {
  // The fields may lie under `data` or at the top of the answer.
  const token = (answer.data ?? answer) as Fields;
  const unlimitedQuota = token.unlimited_quota === true;
  const [total, used] = [extractNumber(token.total_granted), extractNumber(token.total_used)];
  // Without a usable figure the rest is worked out: 500 granted and 120 used leave 380.
  const available = extractNumber(token.total_available, total - used);

  const days = new Map<string, { tokens: number; requests: number }>();
  const models = new Map<string, number>();
  for (const entry of daily) {
    const date = dateOf(extractNumber(entry.created_at) * 1000);
    const day = days.get(date) ?? { tokens: 0, requests: 0 };
    // What the records call `quota` is what the summary calls tokens.
    const tokens = extractNumber(entry.quota);
    days.set(date, { tokens: day.tokens + tokens, requests: day.requests + extractNumber(entry.count) });
    const model = String(entry.model_name || 'Unknown');
    models.set(model, (models.get(model) ?? 0) + tokens);
  }
  // Without records, `byModel` shows the token's limits per model instead of use;
  // `dataExportEnabled` is then false.
  if (daily.length === 0) {
    const limits = isPlainObject(token.model_limits) ? token.model_limits : {};
    for (const [model, tokens] of Object.entries(limits)) models.set(model, extractNumber(tokens));
  }

  // UTC has no clock changes, so 24 hours back is the day before. A day without records counts as
  // zero.
  const [today, yesterday] = [now, now - DAY_MS].map(
    (time) => days.get(dateOf(time)) ?? { tokens: 0, requests: 0 },
  );
  // The shares are rounded one by one and need not add up to 100: three equal models get 33 each.
  // A sum of 0 gives shares of 0 instead of dividing by it.
  const sum = [...models.values()].reduce((all, tokens) => all + tokens, 0);
  return {
    quota: { total, used, remaining: unlimitedQuota ? 0 : Math.max(0, available) },
    todayRequests: today!.requests,
    todayTokens: today!.tokens,
    yesterdayRequests: yesterday!.requests,
    yesterdayTokens: yesterday!.tokens,
    dailyTrend: [...days].map(([date, day]) => ({ date, ...day })).sort((a, b) => (a.date < b.date ? -1 : 1)),
    byModel: [...models]
      .map(([model, tokens]) => ({ model, tokens, percentage: sum ? Math.round((tokens / sum) * 100) : 0 }))
      .sort((a, b) => b.tokens - a.tokens),
    tokenName: typeof token.name === 'string' ? token.name : '',
    unlimitedQuota,
    dataExportEnabled: daily.length > 0,
  };
}

/** A finite number, also when written as text. */
export function extractNumber(value: unknown, fallback = 0): number {
  // Blank text stays text and so gets the fallback; `Number('')` would make it 0.
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : fallback;
}

/** The UTC day; a time out of range counts as the first one. */
function dateOf(time: number): string {
  const date = new Date(time);
  // `toISOString` throws on an invalid date, and one bad record would then cost the whole summary.
  // Days written this way also sort correctly as text.
  return (Number.isNaN(date.getTime()) ? new Date(0) : date).toISOString().slice(0, 10);
}

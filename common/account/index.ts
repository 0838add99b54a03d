/** The signed-in user of the hosted backend. */
export interface AccountUser {
  id: string;
  email?: string;
  name?: string;
  avatarUrl?: string;
  createdAt?: string;
}

interface Quota {
  /** In the gateway's own units. */
  total: number;
  used: number;
  remaining: number;
}

interface UsageDay {
  /** "2024-05-01" */
  date: string;
  tokens: number;
  requests: number;
}

/** What was used of one gateway key. */
export interface GatewayUsageSummary {
  quota: Quota;
  todayRequests: number;
  todayTokens: number;
  yesterdayRequests: number;
  yesterdayTokens: number;
  dailyTrend: UsageDay[];
  byModel: { model: string; tokens: number; percentage: number }[];
  tokenName: string;
  unlimitedQuota: boolean;
  dataExportEnabled: boolean;
}

/** What the signed-in account has used over the last days. */
export interface AccountUsage {
  user: { username: string; displayName: string };
  quota: Quota;
  todayTokens: number;
  dailyTrend: UsageDay[];
  byModel: { model: string; percentage: number }[];
  /** Whether the gateway keeps statistics for the account. */
  statsAvailable: boolean;
}

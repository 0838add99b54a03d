/** A film of these tools takes its time: the gateway is asked every half minute, for an hour. */
export const HOURLY_POLL = { maxPollMs: 3_600_000, pollIntervalMs: 30_000 } as const;

/** What the tools' "generate-video" tasks have in common. */
export interface VideoToolOrder {
  prompt: string;
  model: string;
  videoUrl: string;
  imageUrls: string[];
  projectId: string;
  label: string;
  source: 'tool';
  pollConfig: { maxPollMs: number; pollIntervalMs: number };
  [argument: string]: unknown;
}

/*
 * Checks a digest configuration in two steps: the schema settles its shape, then plain rules
 * settle its values, and the first failure is answered.
 */
import { z } from 'zod';

const configSchema = z.object({
  scope: z.object({
    mode: z.enum(['all', 'categories', 'feeds']),
    categoryIds: z.array(z.number()).nullish(),
    feedIds: z.array(z.number()).nullish(),
  }),
  lookback: z.object({ value: z.number(), unit: z.enum(['hours', 'days']) }),
});

/** What is wrong with the configuration of a digest; nothing when it can be kept. */
export function validateDigestTaskConfig(config: unknown): string | undefined {
  const { data } = configSchema.safeParse(config);
  if (!data) return 'Invalid task config';
  const { scope, lookback } = data;
  // A missing, null or empty list is refused, but only for the chosen mode.
  if (scope.mode === 'categories' && !scope.categoryIds?.length) return 'Select at least one category';
  if (scope.mode === 'feeds' && !scope.feedIds?.length) return 'Select at least one feed';
  // Holds for both units: 0.5 days is refused, 1.5 hours passes.
  if (lookback.value < 1) return 'Lookback value must be at least 1';
  return undefined;
}

/*
 * Checks an update feed at run time and derives its static type from the same schema, so that the
 * two cannot drift apart.
 */
import { z } from 'zod';

/**
 * The version is exactly three numbers: "1.2.0" passes, "1.2.0-beta" fails.
 */
export const feedSchema = z.object({
  version: z.string().regex(/^\d+\.\d+\.\d+$/),
  releaseDate: z.string().default(''),
  releaseNotes: z.union([z.string(), z.array(z.object({ note: z.string() }))]).default(''),
  /** By system and processor: "linux-x64". */
  packages: z.record(
    z.string(),
    z.object({ file: z.string(), size: z.number(), sha512: z.string().describe('in Base64') }),
  ),
});

export type Feed = z.infer<typeof feedSchema>;

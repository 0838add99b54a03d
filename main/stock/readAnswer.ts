import { z } from 'zod';
import { NonsenseAnswer } from '../remote';

/** What a result can do without: services leave it out, or send null. */
export const words = z.string().catch('');
/** The same for numbers, which some send as texts. */
export const figure = z.coerce.number().catch(0);

/** The results of a page. One that cannot be shown or fetched is left out alone. */
export function resultsOf<Schema extends z.ZodType>(schema: Schema) {
  return z.array(z.unknown()).transform((results) =>
    results.flatMap((result) => {
      const { success, data } = schema.safeParse(result);
      return success ? [data as z.output<Schema>] : [];
    }),
  );
}

/** Throws for what is no page of results. */
export function readAnswer<Schema extends z.ZodType>(schema: Schema, answer: unknown): z.output<Schema> {
  const { success, data, error: cause } = schema.safeParse(answer);
  if (!success) throw new NonsenseAnswer('The answer holds no results', { cause });
  return data;
}

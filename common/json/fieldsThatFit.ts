import type { z } from 'zod';
import { isPlainObject } from './plainObject';

/** The fields of a stored value that fit their schema: one that does not is left out alone, not the whole record. */
export function fieldsThatFit<Shape extends z.ZodRawShape>(
  shape: Shape,
  value: unknown,
): Partial<z.output<z.ZodObject<Shape>>> {
  const stored = isPlainObject(value) ? value : {};
  const read = Object.entries(shape).flatMap(([name, schema]) => {
    if (!Object.hasOwn(stored, name)) return [];
    const { success, data } = (schema as z.ZodType).safeParse(stored[name]);
    return success && data !== undefined ? [[name, data]] : [];
  });
  return Object.fromEntries(read);
}

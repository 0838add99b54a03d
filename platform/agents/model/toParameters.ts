import { isSchema } from '../tool';
import type { JsonSchema } from '../types/tools';

const known = new WeakMap<JsonSchema, JsonSchema | 'unsound'>();

/**
 * The input of a tool as services take it. They refuse a whole request for one schema with a fault, and those of tool
 * servers have many: what cannot be mended is "unsound".
 */
export function toParameters(schema: JsonSchema): JsonSchema | 'unsound' {
  let parameters = known.get(schema);
  if (!parameters) {
    parameters = isSound(schema) ? mend(schema) : 'unsound';
    known.set(schema, parameters);
  }
  return parameters;
}

function isSound(schema: JsonSchema): boolean {
  const { type = 'object' } = schema;
  return type === 'object' && isSchema(schema) && refersToItself(schema);
}

/** Whether all that it refers to stands in it. */
function refersToItself(schema: JsonSchema): boolean {
  const references = JSON.stringify(schema).matchAll(/"\$ref":"#\/([^"]*)"/g);
  return [...references].every(([, path = '']) => {
    const find = (part: unknown, step: string) => (part as JsonSchema | undefined)?.[nameIn(step)];
    return path.split('/').reduce(find, schema) !== undefined;
  });
}

/** Servers write such names by hand: one that cannot be decoded names nothing. */
function nameIn(step: string): string {
  try {
    return decodeURIComponent(step).replaceAll('~1', '/').replaceAll('~0', '~');
  } catch {
    return '';
  }
}

function mend(schema: JsonSchema): JsonSchema {
  const whole = schema.type && schema.properties ? schema : { type: 'object', properties: {}, ...schema };
  return JSON.parse(JSON.stringify(whole), (_, part) => {
    // Some services want to know of every list what is in it.
    return part?.type === 'array' && !part.items && !part.prefixItems ? { ...part, items: {} } : part;
  });
}

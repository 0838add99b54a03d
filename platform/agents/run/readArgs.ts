import { messageOf } from '../../errors';
import { isRecord } from '../isRecord';
import type { JsonSchema } from '../types/tools';

const QUOTED = 30;

/**
 * The arguments of a call as a model wrote them. Some write them, or a list among them, as a text once more. Throws what
 * the model should know of arguments that cannot be read.
 */
export function readArgs(written: string, schema: JsonSchema = {}): Record<string, unknown> {
  // For a tool that takes none some services send nothing, or null.
  const args = (written.trim() === '' ? {} : unwrap(parse(written))) ?? {};
  if (!isRecord(args)) throw new Error('The arguments must be a JSON object.');
  return unwrapMembers(args, schema) as Record<string, unknown>;
}

function parse(written: string): unknown {
  try {
    return JSON.parse(written);
  } catch (error) {
    const at = Number(/at position (\d+)/.exec(messageOf(error))?.[1] ?? written.length);
    const [before, after] = [written.slice(Math.max(0, at - QUOTED), at), written.slice(at, at + QUOTED)];
    const place = after ? `at ${before}⟦here⟧${after}` : `at the end, behind ${before}`;
    throw new Error(`The arguments are not valid JSON ${place}\n${messageOf(error)}`);
  }
}

/** What a text says that holds a JSON object or list, and nothing else; any other value as it is. */
function unwrap(value: unknown): unknown {
  if (typeof value !== 'string' || !/^\s*[[{]/.test(value)) return value;
  try {
    return JSON.parse(value);
  } catch {
    return value;
  }
}

function unwrapMembers(value: unknown, schema: unknown): unknown {
  if (!isRecord(schema)) return value;
  const read = typeof value === 'string' && takesNoText(schema) ? unwrap(value) : value;
  if (Array.isArray(read)) return read.map((item) => unwrapMembers(item, schema.items));
  if (!isRecord(read) || !isRecord(schema.properties)) return read;
  const { properties } = schema;
  return Object.fromEntries(
    Object.entries(read).map(([name, member]) => [name, unwrapMembers(member, properties[name])]),
  );
}

/** Whether a schema wants a list or an object, and would refuse a text. */
function takesNoText({ type, anyOf, oneOf }: JsonSchema): boolean {
  const choices = anyOf ?? oneOf;
  if (Array.isArray(choices)) {
    return choices.every((choice) => isRecord(choice) && (choice.type === 'null' || takesNoText(choice)));
  }
  const types = [type].flat();
  return !types.includes('string') && types.some((one) => one === 'array' || one === 'object');
}

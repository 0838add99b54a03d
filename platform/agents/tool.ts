import Ajv, { type Options, type ValidateFunction } from 'ajv';
import { Ajv2020 } from 'ajv/dist/2020.js';
import { type ZodType, z } from 'zod';
import type { AgentTool, JsonSchema } from './types/tools';

/** A tool whose `execute` takes its input type from the schema. */
export function defineTool<Schema extends ZodType, Result>(
  tool: Omit<AgentTool<z.output<Schema>, Result>, 'inputSchema'> & { inputSchema: Schema },
): AgentTool<z.output<Schema>, Result> {
  return tool as AgentTool<z.output<Schema>, Result>;
}

const writtenSchemas = new WeakMap<object, JsonSchema>();

/** The tool's input as JSON schema, as the model receives it. Fields with a default are not required. */
export function toolInputSchema(tool: Pick<AgentTool, 'inputSchema'>): JsonSchema {
  const { inputSchema } = tool;
  if (!isZod(inputSchema)) return inputSchema as JsonSchema;
  let written = writtenSchemas.get(inputSchema);
  if (!written) {
    const { $schema: _, ...schema } = z.toJSONSchema(inputSchema, { io: 'input', unrepresentable: 'any' });
    written = withoutIdleWords(schema);
    writtenSchemas.set(inputSchema, written);
  }
  return written;
}

/** What a schema says that no model needs to read: each tool goes out with every call. */
function withoutIdleWords(schema: JsonSchema): JsonSchema {
  const isIdle = (key: string, value: unknown) =>
    (key === 'additionalProperties' && JSON.stringify(value) === '{}') ||
    (key === 'propertyNames' && JSON.stringify(value) === '{"type":"string"}') ||
    // Nobody sends an empty text for a field that he has to fill, and one is refused.
    (key === 'minLength' && value === 1) ||
    (key === 'maximum' && value === Number.MAX_SAFE_INTEGER) ||
    (key === 'minimum' && value === Number.MIN_SAFE_INTEGER);
  return JSON.parse(JSON.stringify(schema), (key, value) => (isIdle(key, value) ? undefined : value));
}

const readerOptions: Options = {
  strict: false,
  validateSchema: false,
  validateFormats: false,
  useDefaults: true,
  logger: false,
};
const reader = new Ajv2020(readerOptions);
/** Until 2020, a list whose items differ by their places was written in another way, which the newer reader refuses. */
const olderReader = new Ajv(readerOptions);
const checks = new WeakMap<object, ValidateFunction | 'unreadable'>();

/** Checks what the model sent and fills in defaults; raises a text that tells the model what to mend. */
export async function checkToolInput(tool: AgentTool, args: Record<string, unknown>): Promise<unknown> {
  const { inputSchema } = tool;
  if (isZod(inputSchema)) {
    const checked = await inputSchema.safeParseAsync(args);
    if (checked.success) return checked.data;
    throw new Error(`Invalid input for ${tool.id}:\n${z.prettifyError(checked.error)}`);
  }
  const check = compiled(inputSchema as JsonSchema);
  const input = structuredClone(args);
  if (check === 'unreadable' || check(input)) return input;
  throw new Error(`Invalid input for ${tool.id}: ${reader.errorsText(check.errors, { dataVar: 'input' })}`);
}

/** Tool servers write schemas of every draft; one that cannot be read is left to the server to apply. */
function compiled(schema: JsonSchema): ValidateFunction | 'unreadable' {
  let check = checks.get(schema);
  if (!check) {
    const { $schema: _, $id: __, ...rest } = schema;
    check = compileWith(reader, rest) ?? compileWith(olderReader, rest) ?? 'unreadable';
    checks.set(schema, check);
  }
  return check;
}

/** Whether it is a schema of any draft at all. Much quicker than reading it. */
export function isSchema({ $schema: _, ...schema }: JsonSchema): boolean {
  return [reader, olderReader].some((ajv) => ajv.validateSchema(schema) === true);
}

function compileWith(ajv: Ajv, schema: JsonSchema): ValidateFunction | undefined {
  try {
    return ajv.compile(schema);
  } catch {
    return undefined;
  } finally {
    // Tool lists are read anew again and again; the compiler must not keep every copy.
    ajv.removeSchema(schema);
  }
}

function isZod(schema: ZodType | JsonSchema): schema is ZodType {
  return '_zod' in schema;
}

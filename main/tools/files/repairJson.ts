import { stat } from 'node:fs/promises';
import { jsonrepair } from 'jsonrepair';
import {
  CANVAS_NODE_TYPES,
  type CanvasEnvelope,
  type CanvasValidationIssue,
  formatCanvasValidationErrors,
  isCanvasDocument,
  normalizeCanvasDocument,
  validateCanvasDocument,
} from '../../../common/canvas';
import { messageOf } from '../../../common/errors';
import {
  buildNumberedSnippet,
  isPlainObject,
  offsetToLineColumn,
  parseJsonWithLocation,
} from '../../../common/json';
import { readRegularText, withKeyedLock, writeJsonAtomic } from '../../../platform/files';
import { loadCanvasRuleContext, saveCanvas } from '../../canvas';
import { withCanvasLock } from '../../projects';

export interface JsonRepairResult {
  success: boolean;
  /** Whether there is a repaired text; it is written only when `success` is true, too. */
  repaired: boolean;
  bytesBefore: number;
  bytesAfter: number;
  message: string;
  validationError?: string;
  errors?: CanvasValidationIssue[];
}

export function repairFailure(message: string): JsonRepairResult {
  return { success: false, repaired: false, bytesBefore: 0, bytesAfter: 0, message };
}

/** Makes a JSON file readable again. A file that cannot be saved this way stays as it is. */
export function repairJsonFile(file: string): Promise<JsonRepairResult> {
  return withKeyedLock(file, () => repair(file, { findFault: () => undefined, save: writeJsonAtomic }));
}

/** The same for a canvas, which has to hold nodes; whether they are finished is no concern of a repair. */
export function repairCanvasFile(projectId: string, file: string): Promise<JsonRepairResult> {
  const save = async (path: string, value: unknown) => {
    await saveCanvas(path, value as CanvasEnvelope, await loadCanvasRuleContext(projectId));
  };
  return withCanvasLock(projectId, () =>
    repair(file, { findFault: findUnusableCanvas, complete: withEdges, save }),
  );
}

/** The links stand behind the nodes: a file that was cut off has lost them, and perhaps half of its last node. */
function withEdges(value: unknown): unknown {
  if (!isPlainObject(value) || !Array.isArray(value.nodes) || value.edges !== undefined) return value;
  const { nodes } = value;
  const isWhole = (CANVAS_NODE_TYPES as readonly unknown[]).includes(nodes.at(-1)?.type);
  return { ...value, nodes: isWhole ? nodes : nodes.slice(0, -1), edges: [] };
}

type Fault = Pick<JsonRepairResult, 'validationError' | 'errors'>;

interface Kind {
  findFault(value: unknown): Fault | undefined;
  /** Adds what a file that was cut off may have lost as a whole. */
  complete?(value: unknown): unknown;
  save(file: string, value: unknown): Promise<void>;
}

async function repair(
  file: string,
  { findFault, complete = (value) => value, save }: Kind,
): Promise<JsonRepairResult> {
  const text = await readRegularText(file).catch(() => undefined);
  if (text === undefined) return repairFailure('file_not_found');
  const bytesBefore = Buffer.byteLength(text);
  const untouched = { success: false, repaired: false, bytesBefore, bytesAfter: bytesBefore };

  const stored = parseJsonWithLocation(text);
  if (stored.ok) {
    const fault = findFault(stored.value);
    return fault
      ? { ...untouched, message: 'already_valid_json_but_canvas_invalid', ...fault }
      : { ...untouched, success: true, message: 'json_already_valid' };
  }

  let repairedText: string;
  try {
    // Of any other text the library would make one long JSON string.
    if (!/^\s*(?:```\w*\s*)?[[{]/.test(text)) throw new Error('the file holds no JSON object or list');
    repairedText = jsonrepair(text);
  } catch (error) {
    return { ...untouched, message: `repair_failed: ${messageOf(error)}` };
  }
  const attempt = { ...untouched, repaired: true, bytesAfter: Buffer.byteLength(repairedText) };
  const parsed = parseJsonWithLocation(repairedText);
  if (!parsed.ok || !(isPlainObject(parsed.value) || Array.isArray(parsed.value))) {
    const validationError = parsed.ok ? 'not an object or list' : parsed.error.message;
    return { ...attempt, message: 'still_invalid_after_repair', validationError };
  }
  const value = complete(parsed.value);
  const fault = findFault(value);
  if (fault) return { ...attempt, message: 'repaired_but_canvas_invalid', ...fault };
  await save(file, value);
  const { size: bytesAfter } = await stat(file);
  return { ...attempt, success: true, bytesAfter, message: 'repaired_and_saved' };
}

function findUnusableCanvas(value: unknown): Fault | undefined {
  const canvas = isCanvasDocument(value) ? normalizeCanvasDocument(value) : value;
  // The findings on the document itself; all others are on single nodes or edges.
  const errors = validateCanvasDocument(canvas).errors.filter(({ path }) => path === '' || path === 'nodes');
  return errors.length > 0 ? { errors, validationError: formatCanvasValidationErrors(errors) } : undefined;
}

export interface JsonPlace {
  /** From 1. */
  lineNumber?: number;
  /** In characters, from 0. */
  byteOffset?: number;
  contextLines?: number;
}

/** The lines around a place, or around the first fault when none is named. */
export async function readJsonErrorContext(file: string, place: JsonPlace) {
  const { lineNumber, byteOffset, contextLines = 15 } = place;
  const text = await readRegularText(file).catch(() => undefined);
  if (text === undefined) return { success: false as const, message: 'file_not_found' };
  let location = { line: lineNumber ?? 1, column: 1, byteOffset: byteOffset ?? 0 };
  if (lineNumber === undefined && byteOffset !== undefined) {
    location = offsetToLineColumn(text, byteOffset);
  } else if (lineNumber === undefined) {
    const parsed = parseJsonWithLocation(text);
    if (parsed.ok) return { success: false as const, message: 'json_already_valid' };
    location = parsed.location;
  }
  return {
    success: true as const,
    ...location,
    ...buildNumberedSnippet(text, location.line, contextLines, location.column),
    message: `error near line ${location.line}`,
  };
}

import { readFile } from 'node:fs/promises';
import { isPlainObject, tryParseJson } from '../../../common/json';

/** The record that a JSON file holds; nothing when there is none to be read. */
export async function readJsonRecord(file: string): Promise<Record<string, unknown> | undefined> {
  const text = await readFile(file, 'utf8').catch(() => '');
  const value = tryParseJson(text);
  return isPlainObject(value) ? value : undefined;
}

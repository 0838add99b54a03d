import { isPlainObject, tryParseJson } from '../../../common/json';
import { readRegularText } from '../../../platform/files';

/** The record that a JSON file holds; nothing when there is none to be read. */
export async function readJsonRecord(file: string): Promise<Record<string, unknown> | undefined> {
  const text = await readRegularText(file).catch(() => '');
  const value = tryParseJson(text);
  return isPlainObject(value) ? value : undefined;
}

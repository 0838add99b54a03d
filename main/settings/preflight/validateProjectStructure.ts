/*
 * Checks a project folder for its subfolders and for the fields of its `project.json`, and gathers
 * all that it finds instead of stopping at the first fault.
 */
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { messageOf } from '../../../common/errors';
import { parseJson } from '../../../common/json';
import { readRegularText } from '../../../platform/files';

const REQUIRED_PROJECT_DIRS = ['assets', 'exports', 'temp'];
const REQUIRED_TEXTS = ['id', 'slug', 'topic', 'createdAt'];

/** What a project folder lacks; folders first, then the record. */
export async function validateProjectStructure(
  projectDir: string,
): Promise<{ valid: boolean; errors: string[] }> {
  if (!projectDir.trim()) return { valid: false, errors: ['Project directory is required'] };
  const errors: string[] = [];
  for (const name of REQUIRED_PROJECT_DIRS) {
    // Any failure of `stat` counts as missing, not just a path that does not exist.
    const entry = await stat(join(projectDir, name)).catch(() => undefined);
    if (!entry) errors.push(`Missing required directory: ${name}/`);
    else if (!entry.isDirectory()) errors.push(`Required directory is not a folder: ${name}/`);
  }
  try {
    const record = parseJson(await readRegularText(join(projectDir, 'project.json')));
    // A text of blanks counts as missing, so a topic of " " is reported. A record that is null
    // lacks every field.
    const missing = REQUIRED_TEXTS.filter(
      (field) => typeof record?.[field] !== 'string' || !record[field].trim(),
    );
    if (!Array.isArray(record?.pipeline)) missing.push('pipeline');
    errors.push(...missing.map((field) => `project.json is missing required field: ${field}`));
  } catch (error) {
    // A record that cannot be read or parsed gives this one error in place of those for its
    // fields; errors about folders stay.
    errors.push(messageOf(error, 'project.json is invalid'));
  }
  return { valid: errors.length === 0, errors };
}

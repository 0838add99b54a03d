import { readFile } from 'node:fs/promises';
import { readFrontMatter } from '../../../platform/agents';
import { writeFileAtomic } from '../../../platform/files';

/** Writes the registry's version into the manifest of a skill that names none. Without one it would be old for ever. */
export async function ensureSkillManifestVersion(file: string, version: string): Promise<void> {
  try {
    const text = await readFile(file, 'utf8');
    const field = readFrontMatter(text);
    if (!field || field('version') || !/^[\w.+-]+$/.test(version)) return;
    const [front = ''] = /^\uFEFF?---\r?\n[\s\S]*?\r?\n(?=---)/.exec(text) ?? [];
    const lineEnd = front.endsWith('\r\n') ? '\r\n' : '\n';
    // A key without a value would hide the new one.
    const others = front.replace(/^version:[ \t]*\r?\n/gm, '');
    await writeFileAtomic(file, `${others}version: "${version}"${lineEnd}${text.slice(front.length)}`);
  } catch (error) {
    console.warn('[skills] No version written into', file, error);
  }
}

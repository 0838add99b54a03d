import {
  countCodePoints,
  hasSourceMaterialExtension,
  SOURCE_MATERIAL_MAX_CHARS,
} from '../../../common/createProject';
import type { SourceMaterialProblem } from './ProjectDraft';

/** A character takes at most four bytes, and a mark of the byte order may come first. */
const MAX_BYTES = SOURCE_MATERIAL_MAX_CHARS * 4 + 3;

/** The text of a novel or screenplay, or why it cannot be taken. */
export async function readSourceMaterial(
  file: File,
): Promise<{ content: string } | { problem: SourceMaterialProblem }> {
  if (!hasSourceMaterialExtension(file.name)) return { problem: 'invalidExtension' };
  // Whatever it holds: a huge file picked by mistake must not fill the memory.
  if (file.size > MAX_BYTES) return { problem: 'tooLong' };
  const content = await readFileAsStrictUtf8(file);
  if (content === undefined) return { problem: 'invalidUtf8' };
  if (!content.trim()) return { problem: 'empty' };
  if (countCodePoints(content) > SOURCE_MATERIAL_MAX_CHARS) return { problem: 'tooLong' };
  return { content };
}

async function readFileAsStrictUtf8(file: File): Promise<string | undefined> {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(await file.arrayBuffer());
  } catch {
    return undefined;
  }
}

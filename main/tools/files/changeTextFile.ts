import { stat } from 'node:fs/promises';
import { isDeepStrictEqual } from 'node:util';
import { isPlainObject, tryParseJson } from '../../../common/json';
import { readRegularText, withKeyedLock, writeFileAtomic } from '../../../platform/files';
import { assertProjectFolder, getProjectJsonPath, keepUnreadable, withProjectLock } from '../../projects';
import { ProtectedFile, resolveToolOutput, resolveToolPath } from '../context/guardPath';
import type { ToolId } from '../toolIds';

/**
 * Gives a file of the project a new text, made from the stored one (nothing when there is no file). The editors
 * write under the same lock.
 */
export async function changeTextFile(
  projectId: string,
  path: string,
  tool: ToolId,
  change: (file: string) => Promise<string>,
): Promise<string> {
  // The file would take the place of the folder that is meant, and keep everything out of it.
  if (/[\\/]\s*$/.test(path))
    throw new Error(`${path} 是文件夹，不是文件。请写明文件名；创建文件夹请用 mkdir。`);
  await assertProjectFolder(projectId);
  const record = getProjectJsonPath(projectId);
  if (resolveToolPath(projectId, path) === record) {
    return withProjectLock(projectId, async () => {
      const text = await change(record);
      assertOnlyFreeFields(await readRegularText(record), text);
      await writeFileAtomic(record, text);
      return text;
    });
  }
  const file = resolveToolOutput(projectId, path, tool);
  return withKeyedLock(file, async () => {
    const text = await change(file);
    await keepUnreadable(file);
    // A script stays one that can be run.
    const { mode } = (await stat(file).catch(() => undefined)) ?? {};
    await writeFileAtomic(file, text, { mode });
    return text;
  });
}

const FREE_EPISODE_FIELDS = ['title', 'logline', 'cliffhanger', 'status'];
const isFreeField = (key: string) => key === 'publishPlatform' || /^tvc[A-Z]/.test(key);

/** The record also says what agents may do without asking. They may fill in the brief, and nothing else. */
function assertOnlyFreeFields(before: string, after: string): void {
  const [stored, changed] = [tryParseJson(before), tryParseJson(after)];
  const isAllowed =
    isPlainObject(stored) &&
    isPlainObject(changed) &&
    isDeepStrictEqual(fixedPartOf(stored), fixedPartOf(changed)) &&
    freeValuesOf(changed).every((value) => isTextOrTexts(value) || freeValuesOf(stored).includes(value));
  if (isAllowed) return;
  throw new ProtectedFile(
    `project.json 只能修改 publishPlatform、tvc 开头的字段，以及各集的 ${FREE_EPISODE_FIELDS.join('、')}（值为文本）；文件未改动。`,
  );
}

function fixedPartOf(record: Record<string, unknown>): Record<string, unknown> {
  const fixed = Object.entries(record).filter(([key]) => !isFreeField(key));
  const { episodes } = record;
  return {
    ...Object.fromEntries(fixed),
    ...(Array.isArray(episodes) && { episodes: episodes.map(fixedPartOfEpisode) }),
  };
}

function fixedPartOfEpisode(episode: unknown): unknown {
  if (!isPlainObject(episode)) return episode;
  return Object.fromEntries(Object.entries(episode).filter(([key]) => !FREE_EPISODE_FIELDS.includes(key)));
}

function freeValuesOf(record: Record<string, unknown>): unknown[] {
  const brief = Object.keys(record).filter(isFreeField);
  const ofEpisodes = Array.isArray(record.episodes) ? record.episodes.filter(isPlainObject) : [];
  return [
    ...brief.map((key) => record[key]),
    ...ofEpisodes.flatMap((episode) =>
      FREE_EPISODE_FIELDS.filter((key) => key in episode).map((key) => episode[key]),
    ),
  ];
}

function isTextOrTexts(value: unknown): boolean {
  return (
    typeof value === 'string' || (Array.isArray(value) && value.every((item) => typeof item === 'string'))
  );
}

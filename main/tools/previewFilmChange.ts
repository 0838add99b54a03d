import { dirname, join } from 'node:path';
import type { FilmChange } from '../../common/compositions';
import { textOf } from '../../common/json';
import { readTextIfThere } from '../../platform/files';
import { applyTimelinePatches, compareCuts } from '../compositions';
import { findPlace, folderOf } from '../projects';
import { isFilmPage, resolveToolPath } from './context/guardPath';
import { type Replacement, replaceText } from './files/replaceText';
import { stripStepPrefix } from './files/stripStepPrefix';
import { TOOL_IDS } from './toolIds';

type Patches = Parameters<typeof applyTimelinePatches>[1];

/** For the user who is asked to allow a call: what it would change in a film; nothing for a call that changes none. */
export async function previewFilmChange(
  where: { projectId: string; episodeId?: string },
  toolName: string,
  args: Record<string, unknown>,
): Promise<FilmChange | undefined> {
  try {
    const file = await findPage(where, toolName, args);
    if (!file) return undefined;
    const page = (await readTextIfThere(file)) ?? '';
    const next = changePage(page, toolName, args);
    return next === undefined ? undefined : await compareCuts(dirname(file), page, next);
  } catch {
    // A call that does not fit is answered by the tool itself.
    return undefined;
  }
}

async function findPage(
  { projectId, episodeId }: { projectId: string; episodeId?: string },
  toolName: string,
  args: Record<string, unknown>,
): Promise<string | undefined> {
  if (toolName === TOOL_IDS.editFile || toolName === TOOL_IDS.writeFile) {
    const path = stripStepPrefix(textOf(args.relativePath) ?? '');
    return isFilmPage(path) ? resolveToolPath(projectId, path) : undefined;
  }
  const isEdit = toolName === TOOL_IDS.zeravuraruEdit && isFilmPage(textOf(args.filePath) ?? '');
  if (!isEdit && toolName !== TOOL_IDS.patchZeravuraruTimeline) return undefined;
  const place = await findPlace(textOf(args.projectId) ?? projectId, textOf(args.episodeId) ?? episodeId);
  return join(folderOf(place), 'index.html');
}

function changePage(page: string, toolName: string, args: Record<string, unknown>): string | undefined {
  if (toolName === TOOL_IDS.editFile) return replaceText(page, args as unknown as Replacement)?.text;
  if (toolName === TOOL_IDS.patchZeravuraruTimeline)
    return applyTimelinePatches(page, args.patches as Patches).html;
  return textOf(args.content);
}

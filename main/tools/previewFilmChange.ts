import { dirname, join } from 'node:path';
import type { FilmChange } from '../../common/compositions';
import { textOf } from '../../common/json';
import type { RequestContext } from '../../platform/agents';
import { readTextIfThere } from '../../platform/files';
import { applyTimelinePatches, compareCuts } from '../compositions';
import { findPlace, folderOf } from '../projects';
import { isFilmPage, resolveToolPath } from './context/guardPath';
import { type Replacement, replaceText } from './files/replaceText';
import { stripStepPrefix } from './files/stripStepPrefix';
import { TOOL_IDS } from './toolIds';

type Patches = Parameters<typeof applyTimelinePatches>[1];

interface Call {
  toolName: string;
  args: Record<string, unknown>;
}

/**
 * For the user who is asked to allow calls that change the same page: what all of them would change in a film; nothing for
 * calls that change none.
 */
export async function previewFilmChange(
  where: { projectId: string; episodeId?: string },
  ...calls: [Call, ...Call[]]
): Promise<FilmChange | undefined> {
  try {
    const file = await findPage(where, calls[0]);
    if (!file) return undefined;
    const page = (await readTextIfThere(file)) ?? '';
    const next = calls.reduce((before, call) => changePage(before, call) ?? before, page);
    return next === page ? undefined : await compareCuts(dirname(file), page, next);
  } catch {
    return undefined;
  }
}

/** For `approvedWith`: all that an answer changes in a film's page is one question. */
export const filmPageOf =
  (toolName: string) =>
  (args: Record<string, unknown>, run: RequestContext): Promise<string | undefined> => {
    const where = { projectId: run.text('projectId') ?? '', episodeId: run.text('episodeId') };
    return findPage(where, { toolName, args });
  };

async function findPage(
  { projectId, episodeId }: { projectId: string; episodeId?: string },
  { toolName, args }: Call,
): Promise<string | undefined> {
  if (toolName === TOOL_IDS.editFile || toolName === TOOL_IDS.writeFile) {
    const path = stripStepPrefix(textOf(args.relativePath) ?? '');
    return isFilmPage(path) ? resolveToolPath(projectId, path) : undefined;
  }
  const isEdit = toolName === TOOL_IDS.zeravuraruEdit && isFilmPage(textOf(args.filePath) ?? '');
  if (!isEdit && !OF_THE_PAGE.includes(toolName)) return undefined;
  const place = await findPlace(textOf(args.projectId) ?? projectId, textOf(args.episodeId) ?? episodeId);
  return join(folderOf(place), 'index.html');
}

const OF_THE_PAGE: readonly string[] = [TOOL_IDS.patchZeravuraruTimeline, TOOL_IDS.applyEffectPack];

/** Nothing for a call that does not fit, which the tool itself answers, and for effects. */
function changePage(page: string, { toolName, args }: Call): string | undefined {
  try {
    if (toolName === TOOL_IDS.editFile) return replaceText(page, args as unknown as Replacement)?.text;
    if (toolName === TOOL_IDS.patchZeravuraruTimeline)
      return applyTimelinePatches(page, args.patches as Patches).html;
    return textOf(args.content);
  } catch {
    return undefined;
  }
}

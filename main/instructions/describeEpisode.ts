import type { ProjectRecord } from '../../common/project';
import { findEpisode, formatEpisodeId } from '../../common/series';
import { translateMain } from '../requests';

/**
 * Tells an agent which episode it works on. The project's record names the one that the user looks at by now, and reading
 * tools start at the project's root, where the episode's files would be looked for in vain.
 */
export function describeEpisode(
  episodeId: string,
  project: Pick<ProjectRecord, 'episodes'> | null | undefined,
): string {
  const title = findEpisode({ episodes: project?.episodes }, episodeId)?.title.trim();
  return [
    `episodeId: ${episodeId}${title && !ONLY_NUMBER.test(title) ? ` (${title})` : ''}`,
    `The files of this episode (script.md, canvas.json, index.html and the others) lie in episodes/${episodeId}/.`,
    'This holds for the whole task, whatever activeEpisodeId in project.json says: that is the episode the user looks at.',
    `Delegations, canvas tools and workflows change this episode only; files of the whole series stay free. Write nothing for another episode, and call nothing done there: ${describeWayToEpisode()}`,
  ].join('\n');
}

/** "第03集", "EP03": the id says as much. */
const ONLY_NUMBER = /^(?:第|ep|episode)?[\s.]*[\d一二三四五六七八九十百]+\s*[集话回]?$/i;

/** Whoever wants something in another episode opens that one first: a run keeps the episode that it began with. */
function describeWayToEpisode(): string {
  const [episodes, add] = ['episodes', 'addEpisode'].map((key) => translateMain(`seriesNavigator.${key}`));
  return `tell the user which part is not done yet, and that he presses that episode under "${episodes}" in the sidebar and says it again there. One that does not exist yet he makes there first, with "${add}".`;
}

/** Why work for other episodes than the open one is not begun. */
export function refuseOtherEpisodes(open: string, others: readonly string[]): string {
  const meant = [...new Set(others)].join(', ');
  return `Not begun: this run can only change ${open}, and the briefing is for ${meant}. Do not write that into ${open}: ${describeWayToEpisode()} If ${open} was meant, write "episodeId: ${open}" into the briefing, for files of the whole series "episodeId: series", and delegate again.`;
}

/** Of a briefing that is for the bible or the cards, whatever episodes it speaks of. */
export function isForWholeSeries(text: string): boolean {
  return /\bepisode_?id[^\w\n]{1,6}series\b/i.test(text);
}

/**
 * The episodes that a text is for: its line "episodeId: …" says so, beside which others may be spoken of. Without the line
 * all that it names, also in paths.
 */
export function listMeantEpisodes(text: string): string[] {
  const own = readEpisodeLine(text);
  return own.length > 0 ? own : listIds(text);
}

/** The episodes in the line "episodeId: …" of a text. */
export function readEpisodeLine(text: string): string[] {
  const lines = text.match(/\bepisode_?id[^\w\n]{1,6}ep-\d+(?:[^\w\n]{1,3}ep-\d+)*/gi) ?? [];
  return lines.flatMap(listIds);
}

function listIds(text: string): string[] {
  return [...text.matchAll(/\bep-(\d+)/gi)].map(([, number]) => formatEpisodeId(Number(number)));
}

import { isPlainObject, tryParseJson } from '../../../common/json';
import { resolveProjectAspectRatio, resolveVideoSize } from '../../../common/visualSpec';
import type { ChatReply } from '../gateway';
import { PLANS_SERIES, subjectOf } from './story';
import { type Talk, use } from './Talk';

/** The whole briefing: whoever gets it has not read the conversation. */
export function delegate(talk: Talk, key: string, mode?: 'incremental' | 'full', change?: string): ChatReply {
  const project = projectOf(talk);
  const folder = folderOf(talk);
  const { size } = resolveVideoSize('720p', resolveProjectAspectRatio(project));
  const topic = String(project.topic ?? '');
  const lines = [
    `项目主题：${subjectOf(talk.wish, topic)}`,
    `用户的原话：${talk.wish.split('\n')[0]}`,
    `项目类型：${project.projectType ?? 'general'}`,
    `工作目录：${folder || '项目根目录'}`,
    `画幅：${size}`,
    ...describeSource(project),
    ...(mode ? [`mode: ${mode}`] : []),
    ...(change ? [`修改要求：${change.split('\n')[0]}`] : []),
  ];
  const isFirst = !talk.calls.some(({ name }) => name.startsWith('agent-'));
  const isFilm = !PLANS_SERIES.test(talk.wish);
  return use(
    `agent-${key}`,
    { prompt: lines.join('\n') },
    isFirst && isFilm && !mode ? describePlan(talk, subjectOf(talk.wish, topic)) : undefined,
  );
}

const describePlan = (talk: Talk, topic: string) =>
  talk.inWords(
    `这支片子我打算这样做：先调研「${topic}」，再写脚本、分镜和画面提示词，最后搭好素材画布。每一步都会请你看一眼。\n\n`,
    `This is how I will make it: research on “${topic}” first, then the script, the storyboard and the prompts, and the canvas last. You will see each step.\n\n`,
  );

export function projectOf(talk: Talk): Record<string, unknown> {
  const project = tryParseJson(talk.read('project.json'));
  return isPlainObject(project) ? project : {};
}

/** Of the episode that the program names; the one in the project's record is what the user looks at. */
export function folderOf({ state }: Talk): string {
  const [, episodeId] = /^episodeId: (ep-\d+)/m.exec(state) ?? [];
  return episodeId ? `episodes/${episodeId}/` : '';
}

/** For a drama that is made from a novel or a screenplay, whose adaptation the researcher proposes. */
function describeSource({ shortDramaProfile: profile, episodes }: Record<string, unknown>): string[] {
  if (!isPlainObject(profile) || !isPlainObject(profile.sourceMaterial)) return [];
  const { kind, relativePath } = profile.sourceMaterial;
  const count = Array.isArray(episodes) ? episodes.length : 1;
  return [`源材料：${kind} ${relativePath} ${count} ${profile.genrePlaybookId}`];
}

/*
 * Plays the agents that write the plan, one step for each call: plan looks at what the
 * conversation already holds and answers with the next tool call or a closing sentence. The way
 * leads from a web search, where one is offered to the researcher, through reading the needed
 * files to building a Brief, writing the text and committing it. Progress is kept in the Talk
 * alone, so the order of the checks in plan is the order of the work.
 */
import type { ChatReply } from '../gateway';
import { type Brief, CHANGE, listChanges, replacementOf } from './Brief';
import { titleOf, writePrompts, writeResearch, writeScript, writeStoryboard } from './planTexts';
import { writeSeries } from './series';
import { PLANS_SERIES } from './story';
import { readFiles, say, type Talk, use } from './Talk';

interface Planner {
  file: string;
  reads: string[];
  write(brief: Brief): string;
}

const PLANNERS: Record<string, Planner> = {
  researcher: { file: 'research.md', reads: [], write: writeResearch },
  viralWriter: { file: 'script.md', reads: ['research.md'], write: writeScript },
  storyboardMaster: { file: 'storyboard.md', reads: ['script.md'], write: writeStoryboard },
  promptMaster: { file: 'assets-prompts.md', reads: ['storyboard.md'], write: writePrompts },
};

/** The episode's folder, or none; what all episodes share lies above it. */
export const folderOf = (talk: Talk) => /episodes\/ep-\d+\//.exec(talk.wish)?.[0] ?? '';
/**
 * Episodes share the research, so it never gets their folder: for ep-01 the script is
 * episodes/ep-01/script.md, while research.md stays as it is.
 */
const pathOf = (talk: Talk, file: string) => (file === 'research.md' ? '' : folderOf(talk)) + file;

/** Whether the agent's own file is there already: whoever delegates says so. */
export const isThere = (talk: Talk) => /已存在|已有落盘|mode: /.test(talk.wish);

/** Reads what the file builds on, commits it, and says so. */
export function plan(key: string, talk: Talk): ChatReply {
  const planner = PLANNERS[key];
  if (!planner) return say('这不是我的工作。');
  const { file, reads, write } = planner;
  if (key === 'viralWriter' && PLANS_SERIES.test(talk.field('用户的原话'))) return writeSeries(talk);
  if (key === 'researcher' && talk.offers('web_search') && !talk.last('web_search')) {
    return use('web_search', { query: talk.field('项目主题') || talk.wish.slice(0, 60) });
  }
  const committed = talk.last('commit_plan_artifact');
  if (committed?.answer.success === true)
    return say(talk.inWords(`${file} 已完成并保存。`, `${file} is written and saved.`));
  const own = pathOf(talk, file);
  const known = committed || isThere(talk) ? [own] : [];
  const needed = [...known, ...reads.map((name) => pathOf(talk, name))];
  // After a failed commit the last call is that commit, so the files are read again; then the last
  // call is a read, and the next round passes on to write anew. Before any commit a single round
  // of reading is enough.
  if (committed ? talk.calls.at(-1) === committed : needed.length > 0 && !talk.last('workspace_read_file')) {
    // A file that changed meanwhile is read again; a second refusal is told.
    const refusals = talk.calls.filter(({ name }) => name === 'commit_plan_artifact').length;
    if (refusals > 1) return say(`${file} 没有保存成功：${committed?.text ?? ''}`);
    return readFiles(...needed);
  }
  const before = talk.read(own);
  const change = talk.field('修改要求');
  // A new episode's files hold nothing but its number.
  const isBlank = /^# .*\s*$/.test(before);
  const kept = isBlank || /mode: full/.test(talk.wish) ? '' : before;
  const sources = [kept, ...reads.map((name) => talk.read(pathOf(talk, name)))];
  // Wishes are gathered from the kept file and from those it builds on, so one made further up
  // travels down. The Set below drops the copies.
  const changes = sources.flatMap(listChanges);
  const brief: Brief = {
    wish: talk.field('用户的原话'),
    subject: titleOf(kept) || (reads[0] ? titleOf(talk.read('research.md')) : '') || talk.field('项目主题'),
    before: kept,
    isDrama: talk.field('项目类型').startsWith('short-drama'),
    size: talk.field('画幅') || '1280x720',
    read: (name) => talk.read(pathOf(talk, name)),
    source: talk.field('源材料'),
    found: (talk.last('web_search')?.answer.results ?? []) as Brief['found'],
    changes: [...new Set(change ? [...changes, change] : changes)],
  };
  const content = withReplacements(write(brief), brief.changes);
  const expectedSha256 = talk.last('workspace_read_file') && shaOf(talk, own);
  return use('commit_plan_artifact', { content, ...(expectedSha256 && { expectedSha256 }) });
}

/**
 * The newest read of the path counts, so after a refusal the hash comes from the second reading.
 */
function shaOf(talk: Talk, path: string): string | undefined {
  const read = talk.calls.findLast(({ arguments: given }) => given.relativePath === path);
  return read?.answer.sha256 as string | undefined;
}

/** "把 A 改成 B" is done to the letter; other wishes stand in the file, and the pictures follow them. */
function withReplacements(text: string, changes: string[]): string {
  // Each wish works on the result of the one before: A to B, then B to C, ends in C. Lines of
  // wishes are spared, or "把 A 改成 B" would itself turn into "把 B 改成 B" and lose what it replaces.
  return changes.reduce((changed, wish) => {
    const { from, to } = replacementOf(wish) ?? {};
    if (!from || !to) return changed;
    const lines = changed
      .split('\n')
      .map((line) => (line.startsWith(CHANGE) ? line : line.replaceAll(from, to)));
    return lines.join('\n');
  }, text);
}

import { baseNameOf } from '../../../common/paths';
import { parseStageDocument } from '../../../common/pipeline';
import { cutText } from '../../../common/text';
import { readTextIfThere } from '../../../platform/files';
import { keepNewest } from './keepNewest';

/** The earlier files of the plan as the agent at work knows them, by path. */
export type BriefedFiles = Map<string, string>;

/** By execution: its agents work one after the other. */
const briefed = new Map<string, BriefedFiles>();
const MOST_EXECUTIONS = 20;
const LONGEST = 4_000;

export function keepBriefedFiles(planExecutionId: string, files: BriefedFiles): void {
  keepNewest(briefed, planExecutionId, files, MOST_EXECUTIONS);
}

/**
 * For an agent that has just written its file: what the user has changed meanwhile in those that it was made from. It is
 * told once, and from then on the agent knows it.
 */
export async function tellNewerLines(planExecutionId: string | undefined): Promise<{ newerLines?: string }> {
  const files = briefed.get(planExecutionId ?? '') ?? new Map();
  const changes: string[] = [];
  for (const [path, known] of files) {
    const text = await readTextIfThere(path).catch(() => undefined);
    const lines = text === undefined ? [] : listChangedLines(known, text);
    if (text === undefined || lines.length === 0) continue;
    files.set(path, text);
    changes.push(`${baseNameOf(path)}:`, ...lines);
  }
  return changes.length > 0 ? { newerLines: cutText([NEWER, ...changes].join('\n'), LONGEST) } : {};
}

const NEWER = '你写的时候，用户改了下面这些行（- 原来，+ 现在）。与你写的内容有关的，照着改好再提交一次：';

function listChangedLines(before: string, after: string): string[] {
  // What the stages keep in the header is no part of the text.
  const [old, next] = [before, after].map((text) =>
    parseStageDocument(text)
      .content.split('\n')
      .flatMap((line) => line.trim() || []),
  ) as [string[], string[]];
  const [were, are] = [new Set(old), new Set(next)];
  return [
    ...old.filter((line) => !are.has(line)).map((line) => `- ${line}`),
    ...next.filter((line) => !were.has(line)).map((line) => `+ ${line}`),
  ];
}

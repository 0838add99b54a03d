import { existsSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import { fitForWindows, toNamePart } from '../../../common/paths';
import { ARTICLE_STEP } from '../../../common/workflow';
import { putBesideOthers, readTextIfThere, renameWhenFree } from '../../../platform/files';
import { resolveSafePath } from '../../projects';

const LONGEST_TITLE = 40;

/**
 * The steps of an article's run write behind what their files hold. So earlier texts are given the name of their title first:
 * "article-Cats.md", never that of another file. Answers how to take it back, for a run that doesn't begin.
 */
export async function setTextsAside(
  projectId: string,
  stepIds: readonly string[],
): Promise<() => Promise<void>> {
  const fileOf = (id: string) => resolveSafePath(projectId, `${id}.md`);
  const article = await readTextIfThere(fileOf(ARTICLE_STEP));
  const moved: [from: string, to: string][] = [];
  for (const id of new Set(stepIds)) {
    // What the project is about is no text of an earlier run.
    if (id.toLowerCase() === 'topic') continue;
    const file = fileOf(id);
    const text = await readTextIfThere(file);
    if (!text?.trim()) continue;
    const title = titleOf(article?.trim() ? article : text);
    const name = fitForWindows(`${basename(file, '.md')}-${title}.md`);
    const target = await putBesideOthers(dirname(file), name, (place) => renameWhenFree(file, place));
    moved.push([file, target]);
  }
  return async () => {
    for (const [from, to] of moved) if (!existsSync(from)) await rename(to, from);
  };
}

/** Its heading, else how it begins; some texts start with their data between two lines "---". */
function titleOf(text: string): string {
  const body = text.replace(/^\s*---\n[\s\S]*?\n---\n/, '');
  const title = /^#+\s+(.+)$/m.exec(body)?.[1] ?? body.trim().split('\n')[0] ?? '';
  return toNamePart(title.replace(/[*_`#[\]]/g, ''), LONGEST_TITLE) || '1';
}

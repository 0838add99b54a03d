import { readdir } from 'node:fs/promises';
import { readElements, TextEdits } from '../../../platform/compositor';
import { readRegularText, withKeyedLock } from '../../../platform/files';
import { resolveInWorkspace } from '../../projects';
import { changeCompositionFile, resolveCompositionFile } from '../workspace/compositionFile';

/** The next unused number of each kind. */
type NextIds = Record<'video' | 'audio', number>;

/**
 * Gives every video and sound of a workspace's pages an id, which the renderer and the editing tools go by. Answers
 * how many had none.
 */
export function assignMediaElementIds(workspace: string): Promise<number> {
  // One after the other: two renders that count at the same time would give one number twice.
  return withKeyedLock(`media-ids:${workspace}`, async () => {
    const files = [
      resolveCompositionFile(workspace).absolutePath,
      ...(await listSubCompositionFiles(workspace)),
    ];
    const texts = await Promise.all(files.map((file) => readRegularText(file)));
    const first = nextIds(texts.join('\n'));
    const next = { ...first };
    for (const file of files) await changeCompositionFile(file, (html) => withMediaIds(html, next));
    return next.video - first.video + next.audio - first.audio;
  });
}

/** Pages of older projects that the composition shows inside itself. */
async function listSubCompositionFiles(workspace: string): Promise<string[]> {
  const folder = resolveInWorkspace(workspace, 'compositions');
  const names = await readdir(folder).catch(() => []);
  return names
    .filter((name) => name.endsWith('.html'))
    .sort()
    .map((name) => resolveInWorkspace(workspace, 'compositions', name));
}

/** Numbers that only a script or a style still names count as used: they mean an element that was there. */
export function nextIds(text: string): NextIds {
  const next: NextIds = { video: 0, audio: 0 };
  for (const [, kind, number] of text.matchAll(/zv-(video|audio)-(\d+)/g)) {
    next[kind as keyof NextIds] = Math.max(next[kind as keyof NextIds], Number(number) + 1);
  }
  return next;
}

export function withMediaIds(html: string, next: NextIds): string {
  const edits = new TextEdits();
  for (const element of readElements(html, { insideTemplates: true })) {
    const { tag, attributes } = element;
    if ((tag !== 'video' && tag !== 'audio') || attributes.id !== undefined) continue;
    edits.addAttribute(element, `id="zv-${tag}-${next[tag]++}"`);
  }
  return edits.apply(html);
}

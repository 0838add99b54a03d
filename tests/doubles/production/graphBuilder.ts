/*
 * Answers for the model that writes the canvas, one step per request. The step follows from the
 * calls already in the talk: read the plan, look for a photo if someone is seen speaking, then
 * write or patch, and report. A failed write leads back to reading and one more try with that
 * tool.
 */
import { buildProjectAssetUrl } from '../../../common/assets';
import { readOpenCanvas } from '../../../common/canvas';
import type { ChatReply } from '../gateway';
import { projectOf } from './briefing';
import { canvasOf } from './canvasOf';
import { folderOf, isThere } from './planners';
import { readFiles, say, type Talk, use } from './Talk';

/** Builds the canvas from the plan, or brings the one that is there in line with it. */
export function buildGraph(talk: Talk): ChatReply {
  const folder = folderOf(talk);
  // The order matters: canvas.json must come first to be left out of the reading, and the texts
  // are taken out by position below.
  const paths = ['canvas.json', 'script.md', 'storyboard.md', 'assets-prompts.md'].map(
    (name) => folder + name,
  );
  // Matches both the write and the patch tool.
  const write = talk.last(/_canvas_json$/);
  if (write?.answer.success) {
    return say(talk.inWords(`画布已写好：${write.answer.message}。`, 'The canvas is written and saved.'));
  }
  const tries = talk.calls.filter(({ name }) => name === write?.name).length;
  if (write && tries > 1)
    return say(`画布没有写成：${write.answer.message} ${write.answer.errorSummary ?? ''}`);
  // The canvas is read only if it is known to exist or a write was tried.
  const known = write || isThere(talk) ? 0 : 1;
  // Right after a failed write the files are read again, so the second try does not rest on old
  // texts.
  if (!talk.last('workspace_read_file') || talk.calls.at(-1) === write)
    return readFiles(...paths.slice(known), 'project.json');

  const [canvas = '', script = '', storyboard = '', prompts = ''] = paths.map((path) => talk.read(path));
  const photos = talk.last('workspace_list_files');
  // Asked once: the listing then stands in the calls and this is passed.
  if (/A-roll/.test(storyboard) && !photos) {
    return use('workspace_list_files', { relativePath: 'assets/images' });
  }
  const wish = talk.field('用户的原话');
  const [fileName] = /人物照片\.\w+/.exec(String(photos?.answer.tree)) ?? [];
  const projectId = String(projectOf(talk).id);
  const portrait = fileName ? buildProjectAssetUrl({ projectId, mediaDir: 'images', fileName }) : '';
  const voices = listVoices(talk.system);
  const planned = canvasOf({ script, storyboard, prompts, wish, voices, portrait });
  const existing = new Map((canvas ? readOpenCanvas(canvas).nodes : []).map((node) => [node.id, node]));
  // Planned ids are the same on each run, so a canvas that holds none of them is written whole.
  if (!planned.nodes.some(({ id }) => existing.has(id))) return use('write_canvas_json', planned);

  const changed = planned.nodes.flatMap(({ id, data }) => {
    const before = existing.get(id)?.data;
    // Compared as JSON, because `shots` is a list of objects. The three names left out are not
    // held against the plan, so a finished node is not patched for its status alone.
    const fields = Object.entries(data).filter(([name, value]) => {
      const isPlanned = !['status', 'sourceImageUrls', 'label'].includes(name);
      return isPlanned && JSON.stringify(before?.[name]) !== JSON.stringify(value);
    });
    if (!before || fields.length === 0) return [];
    // What is made from another prompt has to be made anew.
    const status =
      'prompt' in Object.fromEntries(fields) && before.status === 'done' ? { status: 'idle' } : {};
    return [{ op: 'updateNode', nodeId: id, data: { ...Object.fromEntries(fields), ...status } }];
  });
  if (changed.length === 0) {
    return say(
      talk.inWords(
        '画布和现在的方案一致，没有需要改的地方。',
        'The canvas fits the plan: nothing has to be changed.',
      ),
    );
  }
  return use('patch_canvas_json', { operations: changed });
}

/** From the catalog at the end of the instructions. */
export function listVoices(system: string): string[] {
  // Without the catalog heading the list is empty.
  const catalog = system.split('## TTS 音色目录')[1] ?? '';
  const rows = [...catalog.matchAll(/^\| ([^|]+) \| [^|]+ \| [^|]+ \| [^|]+ \|$/gm)].map(([, id]) =>
    id!.trim(),
  );
  // Drops the header and the divider, which the row pattern matches too.
  return rows.filter((id) => !/^(-+|voice|id)/i.test(id));
}

/*
 * Cuts the film one step at a time: each call looks for the first step that the Talk does not show
 * yet and answers with its tool call. The order is skill, files, page, check and, if asked for,
 * render. composeFilm makes the page from the canvas anew in each round that gets that far, and
 * its gaps and seconds go into the closing words.
 */
import { readOpenCanvas } from '../../../common/canvas';
import type { ChatReply } from '../gateway';
import { composeFilm } from './composition';
import { folderOf } from './planners';
import { readFiles, say, type Talk, use } from './Talk';

/** Cuts the film from what the canvas holds, checks it, and has it rendered when that is wanted. */
export function cut(talk: Talk): ChatReply {
  const [canvas, index] = ['canvas.json', 'index.html'].map((name) => folderOf(talk) + name) as [
    string,
    string,
  ];
  const projectId = talk.field('projectId');
  const episodeId = talk.field('episodeId') || undefined;
  const place = { projectId, ...(episodeId && { episodeId }) };
  if (!talk.last('load_skill')) return use('load_skill', { name: 'video-editing' });
  if (!talk.last('workspace_read_file')) return readFiles(canvas, index);
  if (!talk.read(canvas)) return say(`读不到画布 ${canvas}，没有剪辑。`);
  const edited = talk.last('zeravuraru_edit');
  const { page, gaps, seconds } = composeFilm(readOpenCanvas(talk.read(canvas)));
  // A page equal to the one read is not written again but goes straight to the check. Once an edit
  // has been made this is passed over, so the page is written at most once.
  if (!edited && talk.read(index) !== page)
    return use('zeravuraru_edit', { ...place, action: 'write', filePath: 'index.html', content: page });
  if (edited && edited.answer.success !== true) return say(`成片页面没有写成：${edited.text}`);

  const checked = talk.last('zeravuraru_lint');
  if (!checked) return use('zeravuraru_lint', place);
  const list = gaps.join('、');
  const missing = gaps.length > 0 ? talk.inWords(`还缺：${list}。`, ` Still missing: ${list}.`) : '';
  // Anything but a plain true ends the work here, before a render can be asked for.
  if (checked.answer.canRender !== true)
    return say(`剪好了，但检查没有通过：${checked.answer.formattedText}`);
  // Only the user's own words can ask for a render; without them the checked page is the end of
  // the work.
  const wantsFilm = /导出|渲染|合成视频|MP4|出片|\b(export|render)\b/i.test(talk.field('用户的原话'));
  if (!wantsFilm) {
    return say(
      talk.inWords(
        `剪好了：${seconds} 秒，字幕跟着旁白。${missing}点“合成视频”就能导出成片。`,
        `The cut is ready: ${seconds} seconds, with captions.${missing} “Render film” makes the film of it.`,
      ),
    );
  }
  const render = talk.last('zeravuraru_render');
  if (!render) return use('zeravuraru_render', { ...place, quality: 'draft' });
  return say(
    render.answer.success
      ? talk.inWords(
          `剪好了：${seconds} 秒。成片正在导出到 exports/final.mp4。${missing}`,
          `The cut is ready: ${seconds} seconds. The film is on its way to exports/final.mp4.${missing}`,
        )
      : talk.inWords(
          `剪好了，但导出没有开始：${render.answer.message}`,
          `The cut is ready, but the film was not begun: ${render.answer.message}`,
        ),
  );
}

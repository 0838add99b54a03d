/*
 * Decides the next single move of the one who leads: read a file, hand work to an agent, ask the
 * user or answer. Nothing is remembered here; each pass judges afresh from the wish, the calls so
 * far, the reminder and the project state. A new wish is sorted by its words into an edit, a
 * change or a plan, and once a step of the plan has run, its result decides what follows. Most
 * moves need project.json first, so a first pass often just reads it and the next one acts.
 */
import { readOpenCanvas } from '../../../common/canvas';
import { PLAN_PRIMITIVES, type PlanPrimitiveId } from '../../../common/storyboard';
import type { ChatReply } from '../gateway';
import { delegate, folderOf, projectOf } from './briefing';
import { directSeries } from './series';
import { PLANS_SERIES, subjectOf, tellStory } from './story';
import { type Call, readFiles, say, type Talk, use } from './Talk';

/**
 * An English verb counts only if no "the", "it" or the like follows: "make a film" begins a
 * production, while "make it shorter" is left to the words for changes.
 */
const MAKES =
  /拍|制作|生成|做一|来一|写一|策划|开始创作|\b(make|shoot|create|produce|write|plan)\b(?! (the|it|this|that|them)\b)/i;
/**
 * Needed beside a word for making: without a kind of film, a wish to write or create something
 * starts no plan.
 */
const KINDS =
  /片|视频|影片|广告|短剧|故事|本集|[一二三四五六七八九十\d]\s*集|\b(film|video|movie|clip|ad|story|episode)\b/i;
const GOES_ON = /继续|续跑|重试|恢复|\b(continue|resume)\b/i;
/** The user wants to hear something, and no work to begin. */
const HOLDS =
  /先不|先别|不要继续|别继续|\b(not yet|don['’]t|do not) (go on|continue)\b|\bbefore you (go on|continue)\b/i;
const EDITS =
  /剪辑|组装|成片|字幕|时间线|配乐|音乐|导出|渲染|合成视频|MP4|\b(edit|editing|cut|captions?|subtitles?|timeline|music|export|render)\b/i;
/**
 * These count as editing even beside a word for making, which otherwise turns the wish into a new
 * production.
 */
const RENDERS = /合成|导出|渲染|\b(export|render)\b/i;
const CHANGES =
  /改|换成|调整|重写|重做|更新|同步|加上|去掉|不要|补充|\b(change|replace|rewrite|redo|update|add|remove|shorter|longer|make (it|them))\b/i;
const DECKS = /PPT|幻灯片|演示文稿|\b(slides|slide deck)\b/i;
/** The files that follow a changed one are wanted anew, too. */
const UPDATES_REST = /同步|一并|\bupdate (the )?(others|rest)\b/i;

/** Whose file a change belongs to, by the words for it. */
const OWNERS: [word: RegExp, key: PlanPrimitiveId][] = [
  [/调研|研究|research/i, 'researcher'],
  [/画布|节点|连线|canvas|node/i, 'assetGraphBuilder'],
  [/提示词|画风|画面|prompt|style|picture/i, 'promptMaster'],
  [/分镜|镜头|第.+镜|storyboard|\bshot\b/i, 'storyboardMaster'],
  [/./, 'viralWriter'],
];

/**
 * Read in both directions: from a step to its file, and from a file named in a message back to the
 * step that makes it. The names must therefore be distinct and spelled as in those messages.
 */
const FILES: Record<PlanPrimitiveId, string> = {
  researcher: 'research.md',
  viralWriter: 'script.md',
  storyboardMaster: 'storyboard.md',
  promptMaster: 'assets-prompts.md',
  assetGraphBuilder: 'canvas.json',
};

/** The one who leads: hears what the user wants, and hands the work to whoever does it. */
export function direct(talk: Talk): ChatReply {
  // The order of the checks is the rule here. A wish to hold comes before all plan work, a
  // reminder outranks what the last step has said, and that step outranks a fresh reading of the
  // wish.
  const { wish, calls } = talk;
  if (PLANS_SERIES.test(wish)) return directSeries(talk);
  if (HOLDS.test(wish)) return tellOf(talk);
  // The last step of the plan counts, even if files were read after it.
  const step = calls.findLast(({ name }) => isPlanStep(name));
  const wanted = /委派 (\w+)/.exec(talk.reminder)?.[1];
  if (wanted) return delegate(talk, wanted);
  // A reminder that names nobody asks for no more work, so the user gets the summary.
  if (talk.reminder) return summarize(talk);
  if (step) return goOn(talk, step);
  if (DECKS.test(wish) && talk.offers('generate_ppt')) return makeDeck(talk);
  if (/文章|公众号|长文|\barticle\b/i.test(wish)) return writeArticle(talk);

  // "Shoot a short film, no captions" has words for making, changing and editing. The making word
  // rules out the other two, and it becomes a plan.
  const isChange = CHANGES.test(wish) && !MAKES.test(wish);
  const isEdit = EDITS.test(wish) && !(MAKES.test(wish) && !RENDERS.test(wish));
  const isPlan = GOES_ON.test(wish) || (MAKES.test(wish) && KINDS.test(wish));
  // None of the three: the user is answered in words and no agent is started.
  if (!isChange && !isEdit && !isPlan) return say(answerTo(talk));
  if (!talk.last('workspace_read_file')) return readFiles('project.json');
  // An edit goes before a change: to replace the music is both, and belongs to the cut.
  if (isEdit) return edit(talk);
  if (isChange) {
    // "Bring the others up to date" goes on where the last change has stopped.
    const stale =
      UPDATES_REST.test(wish) &&
      (/([\w.-]+)\S* (?:还是按旧版本|still follows)/.exec(talk.before)?.[1] ??
        /，([\w.-]+)\S* 仍基于它的旧版本/.exec(talk.state)?.[1]);
    // With no stale file found, nothing matches here, and the change goes by its own words below.
    const owner = PLAN_PRIMITIVES.find((key) => FILES[key] === stale);
    if (owner) return delegate(talk, owner, 'incremental');
    // The first row that matches wins. A wish about the picture in shot 3 names both picture and
    // shot, and goes to promptMaster because that row stands higher. The last row takes whatever
    // is left, so an owner is found.
    return delegate(talk, OWNERS.find(([word]) => word.test(wish))![1], 'incremental', wish);
  }
  // Work that is behind an older version is brought up to date before missing files are made.
  const [, behind] = /请从 (\w+)（mode: incremental/.exec(talk.state) ?? [];
  if (behind) return delegate(talk, behind, 'incremental');
  // Folders are dropped from the path: a missing a/b/script.md gives script.md, and so
  // viralWriter.
  const missing = /缺少文件: (?:[\w-]+\/)*([\w.-]+)/.exec(talk.state)?.[1];
  const next = PLAN_PRIMITIVES.find((key) => FILES[key] === missing);
  if (!next && /规划链已完成/.test(talk.state)) return summarize(talk);
  // When the state names no file that is known here, the plan starts with research.
  return delegate(talk, next ?? 'researcher');
}

const isPlanStep = (name: string) => PLAN_PRIMITIVES.some((key) => name === `agent-${key}`);

/** What the file says that the user asks about. */
function tellOf(talk: Talk): ChatReply {
  if (!talk.read('project.json')) return readFiles('project.json');
  const file = FILES[OWNERS.find(([word]) => word.test(talk.wish))![1]];
  // The research lies at the root of the project; the other files lie in the folder of the work,
  // which may be the root too.
  const path = file === 'research.md' ? file : `${folderOf(talk)}${file}`;
  // Asks whether the file was read, not whether it held text. A file that is absent reads as
  // empty, and would otherwise be requested again without end.
  if (!talk.calls.some(({ arguments: given }) => given.relativePath === path)) return readFiles(path);
  // Takes the first line of plain prose: headings, tables, quotes, lists and indented lines are
  // passed over.
  const [said] = talk.read(path).match(/^[^#\s|>-].+$/m) ?? [];
  if (!said) return say(talk.inWords(`${file} 还没有写。`, `${file} is not written yet.`));
  return say(
    talk.inWords(
      `${said}\n\n其余的先停在这里，想继续时告诉我。`,
      `${said}\n\nThe rest waits. Say “continue” to go on.`,
    ),
  );
}

function answerTo(talk: Talk): string {
  if (/^(你好|您好|嗨|hi\b|hello)/i.test(talk.wish)) {
    return talk.inWords(
      '你好！想拍一支什么样的片子？说一句话就可以开始。',
      'Hello! What should the film be about? One sentence is enough to begin.',
    );
  }
  return talk.inWords(
    '可以。你想好了就告诉我要拍什么，我来安排调研、脚本、分镜和素材；已经做好的部分，直接说要改哪里。',
    'Tell me what to film, and I will see to research, script, storyboard and media. Of what is there already, just say what to change.',
  );
}

/** What comes after a step of the plan: its own correction, the next step, or the word to the user. */
function goOn(talk: Talk, { name, arguments: given, answer, text }: Call): ChatReply {
  // The name is known to be a step of the plan, so what follows the prefix is a valid key.
  const done = name.slice('agent-'.length) as PlanPrimitiveId;
  const said = String(answer.text ?? text);
  // The user's correction goes back to the same step, before anything else in the answer is looked
  // at.
  const change = /提出修改意见：(.+)/.exec(said)?.[1];
  if (change) return delegate(talk, done, 'incremental', change);
  // Read from the order that was given, so that a full run hands its mode on from step to step.
  const isRedone = /mode: full/.test(String(given.prompt));
  // Everything is there already, and the user wants another film.
  if (/规划链已完成/.test(said) && MAKES.test(talk.wish) && !isRedone) return delegate(talk, done, 'full');
  const expected = /当前应委派 (\w+)/.exec(said)?.[1];
  if (expected) return delegate(talk, expected);
  // A request to wait ends the turn, unless the user has asked again since.
  if (/请等待用户|停止继续委派|直接结束本轮/.test(said) && !talk.isAskedAgain) {
    return say(
      talk.inWords(
        '好的，先停在这里。想继续的时候告诉我。',
        'All right, I stop here. Say “continue” to go on.',
      ),
    );
  }
  // Skipped in a full run, which makes every later file anew in any case.
  const stale = /仍基于旧版本：(\S+?)。/.exec(said)?.[1];
  if (stale && !isRedone) {
    if (!UPDATES_REST.test(talk.wish) && !/全部|都/.test(talk.wish)) {
      return say(
        talk.inWords(
          `改好了。${stale} 还是按旧版本做的，要我一起更新吗？说“同步更新”就可以。`,
          `Done. ${stale} still follows the old version. Say “update the rest” to have it follow.`,
        ),
      );
    }
    // Several names come joined by "、". Just the first is updated now; the answer to that step is
    // then read the same way for the rest.
    const next = PLAN_PRIMITIVES.find((key) => FILES[key] === stale.split('、')[0]);
    if (next) return delegate(talk, next, 'incremental');
  }
  // Counts the calls of this step in the talk: after a first and a second failure it is ordered
  // again, and the third failure is told to the user.
  const tries = talk.calls.filter(({ name }) => name === `agent-${done}`).length;
  const hasFailed = answer.success === false || /校验失败|缺少 commit|遇到临时错误/.test(said);
  if (hasFailed && tries < 3) return delegate(talk, done, isRedone ? 'full' : undefined);
  if (hasFailed) {
    const reason = said.slice(0, 200);
    return say(
      talk.inWords(`${FILES[done]} 没有完成：${reason}`, `${FILES[done]} was not finished: ${reason}`),
    );
  }
  // The list's order is the order of work. Past its end there is no next step, and the summary
  // follows.
  const next = PLAN_PRIMITIVES[PLAN_PRIMITIVES.indexOf(done) + 1];
  return next ? delegate(talk, next, isRedone ? 'full' : undefined) : summarize(talk);
}

/** Tells the user what has been planned, and asks what only the user can decide. */
function summarize(talk: Talk): ChatReply {
  if (!talk.read('project.json')) return readFiles('project.json');
  const path = `${folderOf(talk)}canvas.json`;
  // As in tellOf, a canvas that was read and found empty must not be asked for again.
  if (!talk.calls.some(({ arguments: given }) => given.relativePath === path)) return readFiles(path);
  if (!talk.read(path)) {
    return say(
      talk.inWords(
        '素材画布还没有做好。说“继续”，我从停下的地方接着做。',
        'The canvas is not ready yet. Say “continue”, and I go on from there.',
      ),
    );
  }
  const { nodes } = readOpenCanvas(talk.read(path));
  const types = [...new Set(nodes.map(({ type }) => type))];
  // One table row for each type, in the order in which the types first occur on the canvas.
  const counts = types.map((type) => `| ${type} | ${nodes.filter((node) => node.type === type).length} |`);
  const waiting = nodes.filter(({ data }) => data.status === 'idle').length;
  const asked = talk.last('confirm_creative_choices');
  // Asked once: on the next pass the call is there, and its answer goes into the summary. In
  // automatic approval mode the question is left out.
  if (!asked && !/^## 自动批准模式/m.test(talk.system)) {
    const question = talk.inWords('旁白和音效按现在的方案来吗？', 'Do you want voice and sounds as planned?');
    const message = talk.inWords(
      `方案都齐了。生成素材之前，有一件事想听你的：${question}`,
      `The plan is complete. One thing is yours to decide before the media are made. ${question}`,
    );
    return use('confirm_creative_choices', { message, questions: [question] });
  }
  const answer = String(asked?.answer.userInput ?? '');
  // The lines stand at the left edge because their indentation would become part of the message.
  // An empty answer adds no sentence.
  const english = `## The plan
Files: research.md, script.md, storyboard.md, assets-prompts.md, canvas.json.

| Node | Count |
|---|---|
${counts.join('\n')}

Media to be made: ${waiting}.${answer && ` You said “${answer}”.`}

Press “Start generating” on the card “Asset graph ready” to have them made.`;
  const chinese = `## 方案摘要
已生成文件：research.md、script.md、storyboard.md、assets-prompts.md、canvas.json。

| 节点统计 | 数量 |
|---|---|
${counts.join('\n')}

待生成资产 ${waiting} 个。${answer ? `待你确认的部分已经定下：${answer}。` : '没有待你确认的事，按推荐方案执行。'}

点「资产节点图已生成」卡片上的“开始生成”，素材就会开始制作。`;
  return say(talk.inWords(chinese, english));
}

/** The cut needs its media: what is missing is told first. */
function edit(talk: Talk): ChatReply {
  const project = projectOf(talk);
  const path = `${folderOf(talk)}canvas.json`;
  const done = talk.last('agent-videoEditor');
  if (done) {
    const text = String(done.answer.text ?? '');
    // An answer without text counts as a failure, even if nothing says so.
    const hasWorked = text !== '' && done.answer.success !== false;
    if (hasWorked && !text.includes('没有改动影片')) return say(text);
    return say(
      hasWorked
        ? talk.inWords(
            '影片没有变化：画布上没有新的内容。',
            'The film stays as it is: the canvas holds nothing new.',
          )
        : talk.inWords('剪辑没有完成，请再试一次。', 'The cut was not finished. Please try again.'),
    );
  }
  if (!talk.calls.some(({ arguments: given }) => given.relativePath === path)) return readFiles(path);
  const text = talk.read(path);
  if (!text) {
    return say(
      talk.inWords(
        '还没有素材画布。先告诉我要拍什么，我来做方案。',
        'There is no canvas yet. Tell me first what to film, and I will plan it.',
      ),
    );
  }
  // A medium that failed is as absent as one that was never begun.
  const waiting = readOpenCanvas(text).nodes.filter(({ data }) =>
    ['idle', 'error'].includes(String(data.status)),
  );
  // Music alone may still be waiting: the cut can start without it.
  const planned = waiting.filter(({ type }) => type !== 'aiMusic');
  if (planned.length > 0) {
    return say(
      talk.inWords(
        `还有 ${planned.length} 个素材没有生成。先在画布上生成它们，再开始剪辑。`,
        `${planned.length} media are not made yet. Make them on the canvas first, then the film can be cut.`,
      ),
    );
  }
  const folder = folderOf(talk);
  // For a folder such as a/b/ the episode is b. At the root the folder is empty, and so is this
  // line of the order.
  const episode = folder && `\nepisodeId: ${folder.split('/')[1]}`;
  return use('agent-videoEditor', {
    prompt: `projectId: ${project.id}${episode}\n工作目录：${folder || '项目根目录'}\n用户的原话：${talk.wish}\n素材已就绪，请按画布组装 index.html。`,
  });
}

/** A slide for each moment of the story. */
function makeDeck(talk: Talk): ChatReply {
  // Takes three passes: read the project, order the slides, then report what came of it.
  const made = talk.last('generate_ppt');
  if (made?.answer.success === true) {
    return say(
      talk.inWords(
        `演示文稿做好了，共 ${made.answer.slideCount} 页。`,
        `The slide deck is ready: ${made.answer.slideCount} slides.`,
      ),
    );
  }
  if (made) return say(talk.inWords('演示文稿没有做成。', 'The slide deck was not made.'));
  if (!talk.last('workspace_read_file')) return readFiles('project.json');
  const { id, topic } = projectOf(talk);
  const title = subjectOf(talk.wish, String(topic ?? ''));
  const sections = tellStory(title, false).map(({ scene, picture, line }) => ({
    title: scene,
    slideContent: [picture, line],
    narration: line,
  }));
  return use('generate_ppt', { projectId: id, title, sections });
}

function writeArticle(talk: Talk): ChatReply {
  const started = talk.last('dispatch_workflow');
  // Only an explicit failure is reported as one; a call with any other answer counts as begun.
  if (started?.answer.success === false) {
    const reason = started.answer.message;
    return say(talk.inWords(`文章没有开始：${reason}`, `The article was not begun: ${reason}`));
  }
  if (started) {
    return say(
      talk.inWords(
        '文章已经开始写：先列要点，再写正文，写好后是项目里的 article.md。',
        'The article is begun: notes first, then the text. It will be article.md in the project.',
      ),
    );
  }
  if (!talk.last('workspace_read_file')) return readFiles('project.json');
  const { id, topic } = projectOf(talk);
  const about = subjectOf(talk.wish, String(topic ?? ''));
  // The closing sentence of the prompt is also a marker: the dispatcher in index.ts knows the
  // writing steps by it, so both must change together.
  const step = (stepId: string, agentId: string, prompt: string, dependsOn: string[] = []) => ({
    stepId,
    agentId,
    prompt: `${prompt}\n项目主题：${about}\n用户的原话：${talk.wish}\n正文直接写在回复里。`,
    dependsOn,
  });
  // The article names the notes as its dependency, so it is written after them.
  return use('dispatch_workflow', {
    workflowId: 'article',
    projectId: id,
    topic: about,
    steps: [
      step('article-notes', 'researcher', '为一篇文章列出要点。'),
      step('article', 'viral-writer', '写一篇完整的文章。', ['article-notes']),
    ],
  });
}

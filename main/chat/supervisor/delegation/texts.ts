import {
  countNodes,
  type MediaFacts,
  readFilmPress,
  readMediaState,
  readOpenCanvas,
} from '../../../../common/canvas';
import { isPlanPrimitive, type PlanPrimitiveId } from '../../../../common/storyboard';
import { outlineCanvas } from '../../../canvas';
import { sha256Of, TOOL_IDS } from '../../../tools';
import type { CanStartResult } from '../PlanCoordinator';

// What the orchestrator and its agents are told while a run plans. All of it is read by models only.

export const RUN_STOPPED = '用户已停止当前执行';
export const MODE_WORDS = 'mode: incremental（局部修改）或 mode: full（整体重做）';

const STAGE_LABELS: Record<PlanPrimitiveId, string> = {
  researcher: '调研',
  viralWriter: '脚本',
  storyboardMaster: '分镜',
  promptMaster: '资产提示词',
  assetGraphBuilder: 'Canvas',
};

export const PLAN_CHAIN_COMPLETE_INSTRUCTION = [
  '规划委派顺序门禁：规划链已完成（全部必需规划产物已按顺序语义校验通过，含 canvas）。',
  '默认停止继续委派 researcher / viralWriter / storyboardMaster / promptMaster，请立即输出面向用户的阶段 3 Canvas 摘要：',
  `（1）用 ${TOOL_IDS.writeFile} 将规划摘要保存到 topic.md（剧集只写本集的一节）；`,
  '（2）列出已生成文件（research.md、script.md、storyboard.md、assets-prompts.md、canvas.json），以及各类型节点数量和待生成的节点数：',
  `用 ${TOOL_IDS.validateCanvasIntegrity} 的答复，不要读取 canvas.json；`,
  '',
  `（3）autoApprove 为 false 时附「待你确认」小节并调用 ${TOOL_IDS.confirmCreativeChoices}；autoApprove 为 true 时不要调用任何确认工具，直接总结已按推荐方案执行的规划；`,
  '（4）告知用户：批量生成资产请在「资产节点图已生成」通知卡片上点击「开始生成」。',
  `用户明确要求修改某个已完成环节时，可以重新委派该环节，委派 prompt 须写明 ${MODE_WORDS}。`,
  '用户明确要求更新或重建画布（或 @asset-graph-builder）时，允许一次 B 级增量委派 assetGraphBuilder（mode: incremental）：保留现有节点，并依据 assets-prompts.md 与分镜补全，完成后再输出摘要。',
  `${TOOL_IDS.validateCanvasIntegrity} 的 warning 不得触发重复的规划委派，应写入摘要；明确的缺陷（缺少节点或连线、prompt 为空、解析失败）可增量委派 assetGraphBuilder 修复。`,
].join('');

const SINGLE_MEDIUM = `用户只要单个素材时不用规划：用 ${TOOL_IDS.writeCanvasJson} 自己加节点`;
const CHANGE_SINGLE = `，用 ${TOOL_IDS.patchCanvasJson} 改或删已有的`;

/** Why a planning step may not start now. */
export function buildPlanOrderGateMessage(
  key: PlanPrimitiveId,
  refusal: Extract<CanStartResult, { allowed: false }>,
  /** Whether the step is done, by this run or an earlier one. */
  settled?: 'now' | 'before',
  /** Whether the orchestrator may change what the canvas holds. */
  hasSingleMedia = false,
): string {
  const { reason, expectedPrimitive: expected } = refusal;
  const gate = '规划委派顺序门禁：';
  // The user has come back to a finished plan: he wants a change, and no summary.
  if (settled === 'before' && reason === 'plan chain complete') {
    return `${gate}规划链已完成，${key} 也是。用户这次要求改它时，请重新委派，并在 prompt 中写明 ${MODE_WORDS}；否则不要委派，直接回答用户。`;
  }
  if (settled && (reason === 'out of order' || reason === 'already settled')) {
    return `${gate}${key} 已完成。如需按用户要求修改，请重新委派并在 prompt 中写明 ${MODE_WORDS}；否则请继续委派 ${expected}。`;
  }
  switch (reason) {
    case 'plan chain complete':
      return PLAN_CHAIN_COMPLETE_INSTRUCTION;
    case 'already settled':
      return `${gate}内部状态异常——${key} 已 settled，但仍被 canStart。当前 expected=${expected}。请停止继续委派规划 sub agent，并向用户说明需重试或检查运行状态；不要宣称规划已完成。`;
    case 'out of order':
      return `${gate}当前应委派 ${expected}，拒绝 ${key}。请先完成前序产物的可信写入与校验，再继续。${key === 'assetGraphBuilder' ? `${SINGLE_MEDIUM}${hasSingleMedia ? CHANGE_SINGLE : ''}。` : ''}`;
    case 'run aborted':
      return `${gate}当前运行已中止，拒绝委派 ${key}。请直接结束本轮。`;
    case 'already in flight':
      return `${gate}${key} 已在进行中，请等待其完成，不要重复委派。`;
    case 'fatal_failed':
      return `${gate}${key} 已 fatal_failed，拒绝继续委派。请总结失败原因并停止。`;
    case 'unknown primitive':
      return `${gate}未知规划 primitive ${key}（当前应委派 ${expected}）。`;
  }
}

/** As much as one reading of a file answers. */
export const LONGEST_TEXT = 20_000;

/** For a step whose file is good already: what it holds, so that the agent can begin with the change. */
export function buildIncrementalBlock(fileName: string, content: string): string {
  const begin = ['', '[系统提示]', `已检测到 ${fileName} 已存在且有效。`];
  const end = '- 聊天回复保持精简，以「3-8 条要点」的摘要收尾，供界面展示。';
  if (fileName === 'canvas.json') {
    return [
      ...begin,
      `- 只改被点名的内容，用 ${TOOL_IDS.patchCanvasJson} 按 id 修改；新增节点才用 ${TOOL_IDS.writeCanvasJson} 追加。其余节点不要重写。`,
      '- 分镜某一行改了台词或时长，它的旁白和视频节点会跟着改；改了画面，它的图片和视频节点的提示词要一起改。',
      end,
      '',
      '画布现状（节点 id 和提示词都在这里；没写到的才读 canvas.json）：',
      outlineCanvas(readOpenCanvas(content), { withPrompts: true }),
    ].join('\n');
  }
  const rules = [
    '- 只改被点名的内容，其余逐字保留。写入工具会替换整个文件，所以提交的必须是改好后的完整正文，不能只交改动的部分。',
    end,
  ];
  return [...begin, ...rules, ...quoteFile(fileName, content)].join('\n');
}

/** For a step whose file is not good yet, but holds more than its heading: the user may have begun to write. */
export function buildBegunBlock(fileName: string, content: string, fault: string): string {
  return [
    '',
    '[系统提示]',
    `${fileName} 已经动笔，还没写完：${fault}`,
    KEEP_USER_WORDS,
    ...quoteFile(fileName, content),
  ].join('\n');
}

/** What an agent needs to replace a file. */
function quoteFile(fileName: string, content: string): string[] {
  if (content.length > LONGEST_TEXT) {
    return [`- 它有 ${content.length} 个字符，一次读不完：先接着读到末尾，再改。`];
  }
  return [
    `- 它的全文在下面，不必再读；提交时 expectedSha256 写 "${sha256Of(content)}"。`,
    '',
    encloseFile(fileName, content),
  ];
}

/** So that nobody takes what stands in a file for a part of his task. */
function encloseFile(fileName: string, content: string): string {
  return [`===== ${fileName} =====`, content.trimEnd(), `===== ${fileName} 完 =====`].join('\n');
}

/** For who writes from a file: he would else begin by reading it, or not know of it. */
export function attachFile(fileName: string, content: string): string {
  if (content.length > LONGEST_TEXT) return `${fileName} 有 ${content.length} 个字符：动笔之前先读完它。`;
  return `${fileName} 的全文，不必再读：\n${encloseFile(fileName, content)}`;
}

export const KEEP_USER_WORDS =
  '以用户改过的内容为准：写文件时用它，不要改回去。只有用户这次要求改它时才改，并在用户的文字上改。';

/** Behind the shots of the canvas, for who writes the documents that it was made from. */
export const KEEP_CANVAS =
  '有些改动只做在画布上。文件与上面的镜头不一致时，以画布为准，一并写进文件；删掉的镜头不要写回来。';

const SAVED_CONTENT_LIMIT = 8_000;

/** For a step that failed in this run: it goes on from what it has written. */
export function buildDelegationRetryPrompt(retry: {
  prompt: string;
  fileName: string;
  reason: string;
  feedback: string;
  savedContent: string;
  outputFormat: string;
}): string {
  const { savedContent, fileName } = retry;
  const left = savedContent.length - SAVED_CONTENT_LIMIT;
  const saved = savedContent.trim()
    ? [
        `已有落盘内容（${Buffer.byteLength(savedContent)} 字节）：`,
        '```',
        savedContent.slice(0, SAVED_CONTENT_LIMIT),
        '```',
        // Whoever takes the beginning for all would hand it in as the whole, and the rest of the file were gone.
        left > 0 &&
          `以上只是 ${fileName} 的开头，后面还有 ${left} 个字符。先把整个文件读完，再动笔；没读过的部分也要原样写进提交的正文。`,
      ]
    : [];
  return [
    retry.prompt,
    '[系统续写 — 同一次 supervisor 执行内继续，不要从零重写]',
    `上次校验失败（${retry.reason}）：${retry.feedback}`,
    ...saved,
    '请补全缺失的章节，保留已有的正确部分，并提交完整正文：写入工具会替换整个文件。',
    retry.outputFormat,
  ]
    .filter(Boolean)
    .join('\n');
}

const SHOWN_END = 2_000;

/** For a step whose agent has sent a part of its text: the next one goes on behind it. */
export function buildContinuation(fileName: string, kept: string): string {
  return [
    '',
    '[系统续写 — 同一次 supervisor 执行内继续，不要从零重写]',
    `${fileName} 上次没有写完。已提交的 ${kept.length} 个字符保留着，结尾如下：`,
    '```',
    kept.slice(-SHOWN_END),
    '```',
    '从这里接着写：以 append: true 只提交后面的部分，还有下一段就带 more: true，最后一段不带。',
  ].join('\n');
}

/** What is left to do on a canvas that was built in part. */
export function tellUnbegunShots(ids: readonly string[]): string {
  const rest = ids.length > 0 ? `画布上还缺这些镜头或它们的素材节点：${ids.join('、')}。` : '';
  return `${rest}上次没有写完：只补还缺的，用 ${TOOL_IDS.writeCanvasJson} 分批追加，每次答复一批；已有的不要重写。`;
}

const MOST_OPEN_NODES = 30;

/** How a canvas stands, for the orchestrator to tell the user: it would read the whole file otherwise. */
export function describeCanvas(content: string, facts?: MediaFacts): string {
  const canvas = readOpenCanvas(content);
  const { nodes } = countNodes(canvas);
  const counts = Object.entries(nodes).map(([type, count]) =>
    typeof count === 'number'
      ? `${type} ${count}`
      : `${type} ${Object.entries(count)
          .map(([state, number]) => `${number} ${state}`)
          .join(' + ')}`,
  );
  const { media, texts } = readFilmPress(readMediaState(canvas, facts));
  const labels = [...media, ...texts].map(({ name }) => name);
  const more = labels.length > MOST_OPEN_NODES ? ` 等 ${labels.length} 个` : '';
  return [
    `画布现状：${counts.join('，')}。`,
    labels.length > 0 && `待生成：${labels.slice(0, MOST_OPEN_NODES).join('、')}${more}。`,
  ]
    .filter(Boolean)
    .join('');
}

export const CANVAS_UPDATED_GUIDANCE = [
  'assetGraphBuilder 已完成本次 canvas 更新。',
  '请用上面的统计向用户总结画布变更，不要读取 canvas.json。',
  '全部规划完成后，引导用户确认创意选择。之后要改画布，再次增量委派 assetGraphBuilder（mode: incremental），单个新素材除外。',
  '不要 dispatch video-production-generate：批量生成由用户启动。',
].join('');

export function buildStageApprovedFeedback(key: string): string {
  return `用户已批准「${labelOf(key)}」环节产出。可委派下一环节。禁止跳过顺序。`;
}

/** Passes a wish of the user on, and says how a change of each size is made. */
export function buildStageRevisionFeedback(key: PlanPrimitiveId, feedback: string): string {
  const canvas = '- canvas.json：仅 B 级或 C 级委派 assetGraphBuilder，禁止编排 agent 直接改';
  const bLevel = (what: string) =>
    `- B 级（局部内容或结构、范围可描述）：增量委派 ${what}，prompt 须带增量委派协议并写明 mode: incremental`;
  const cLevel = (what: string) =>
    `- C 级（整体重写、文件缺失或结构完全错误）：完整重新委派 ${what}，prompt 须写明 mode: full`;
  const rules =
    key === 'assetGraphBuilder'
      ? [canvas, bLevel(key), cLevel(key)]
      : [
          `- 格式或内容问题：交回 ${key}，由其通过 commit_plan_artifact 提交完整正文，禁止编排 agent 用工作区工具代写`,
          bLevel(key),
          cLevel(key),
          canvas,
        ];
  return [
    `用户对「${labelOf(key)}」环节提出修改意见：${feedback}`,
    '请判断修改规模：',
    ...rules,
    '禁止在未完成修改前委派下游环节。',
  ].join('\n');
}

/**
 * After a change to an early step: the files made from its old version are still there. Whoever approves everything
 * automatically is not asked about them.
 */
export function buildStaleFilesNotice(
  fileName: string,
  laterFiles: readonly string[],
  isAutomatic: boolean,
): string {
  const stale = `${fileName} 已更新，但以下后续文件仍基于旧版本：${laterFiles.join('、')}。`;
  if (isAutomatic) {
    return `${stale}当前为自动批准模式：请按上述顺序逐个委派对应 sub agent（prompt 写明 mode: incremental 和改了什么），一直更新到画布，不用询问；回复末尾列出需要重新生成的素材。`;
  }
  return [
    stale,
    '用户要的是影片的改动时，不用再问：按上述顺序委派受影响的 sub agent（prompt 写明 mode: incremental 和改了什么），一直更新到画布；这次改动不涉及的文件跳过。',
    '他只要改这份文件时，在回复中说明这一点，并主动提出可以同步更新。',
  ].join('');
}

export function buildUnchangedFeedback(fileName: string): string {
  return `${fileName} 已存在且有效，本次委派没有修改它。该环节视为已完成；请如实告知用户文件没有变化，不要宣称已更新。`;
}

/** For a writer who was sent for the bible or the cards, in the run of an episode. */
export function buildSeriesFilesFeedback(key: string, fileName: string): string {
  return `${key} 改的是全剧的文件，没有写 ${fileName}。用户也要写它时才再委派一次。`;
}

/** Else the orchestrator would have the same change made again. */
export const CHANGE_DECLINED =
  '用户没有批准这次改动，影片和原来一样。不要再委派同样的改动：请他说说想怎样改。';

export const FILM_UNCHANGED =
  'videoEditor 没有改动影片，index.html 和原来一样。请如实告诉用户影片没有变化，不要说已经剪好；如果用户要求了具体改动，请再次委派 videoEditor 并逐条写明要改什么。';

/** Whether files or another film were wanted, the orchestrator has to know. */
export function buildFilesWrittenFeedback(files: readonly string[]): string {
  return `videoEditor 写出了这些文件：${files.join('、')}。影片的页面 index.html 没有变化：用户要改的是影片时，请再次委派 videoEditor 并逐条写明要改什么。`;
}

export function buildMissingMediaFeedback(names: string): string {
  return `影片的页面 index.html 用到的这些文件不存在，影片渲染不出来：${names}。请再次委派 videoEditor，换成画布上已有的素材或去掉它们。`;
}

/** When the user wanted a change, and the agent made none. */
export function buildStillUnchangedFeedback(key: string, fileName: string): string {
  return `${key} 没有修改 ${fileName}，用户要求的改动尚未落实。请再次委派 ${key}，在 prompt 中逐条写明要改什么，并要求其调用写入工具提交。`;
}

export function missingProofText(key: PlanPrimitiveId): string {
  return key === 'assetGraphBuilder'
    ? '缺少 write_canvas_json / patch_canvas_json / repair_json_file 的可信写入 proof。请立即调用写入工具，不要仅用文字声称即将写入。'
    : '缺少 commit_plan_artifact 的可信写入 proof。请调用 commit_plan_artifact 提交完整正文后再结束。';
}

/** An agent that wrote nothing may have asked something instead. */
export function askUserHint(key: PlanPrimitiveId): string {
  return `若 ${key} 是在等用户做决定，请用 ${TOOL_IDS.confirmCreativeChoices} 询问用户，再带着答复重新委派。`;
}

/** When what was to be written is longer than the model's greatest answer. */
export function cutWorkText(key: PlanPrimitiveId): string {
  const parts =
    key === 'assetGraphBuilder'
      ? `用 ${TOOL_IDS.writeCanvasJson} 分批追加，每次答复一批`
      : `用 ${TOOL_IDS.commitPlanArtifact} 分段提交，每次答复一段：第二段起带 append: true，除最后一段外都带 more: true`;
  return `内容超过模型单次输出的最大长度，没有写完。请${parts}。`;
}

export const ADAPTATION_GATE =
  '短剧源材料改编确认门禁：委派 viralWriter（策划全剧）前必须先完成 confirm_short_drama_adaptation 并写入 adaptationDecision receipt。';

export function buildWholeSeriesRefusal(key: string): string {
  return `当前为策划全剧，没有指定分集，不能委派 ${key}。请先完成全剧策划并向用户总结；分镜与画布在打开具体分集后逐集制作。`;
}

function labelOf(key: string): string {
  return isPlanPrimitive(key) ? STAGE_LABELS[key] : key;
}

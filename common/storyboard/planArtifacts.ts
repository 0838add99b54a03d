/*
 * Holds the demands on the document of each planning step and derives from them the marker check,
 * the prompt for the delegated agent and the orchestrator's instructions. A plain specification is
 * looked up by step and then adjusted to the project type; the check and the prompt both use the
 * adjusted one, so they agree. The repair instructions need only the file name and choose their
 * text by the kind of failure. The specifications are shared constants, and adjusting makes a new
 * object instead of changing them.
 */
import type { PlanFileName, PlanPrimitiveId } from './planFiles';

/** What a planning step must deliver: the validator, the delegated agent and the orchestrator all read it here. */
export interface PlanArtifactSpec {
  primitiveId: PlanPrimitiveId;
  fileName: PlanFileName;
  /** Bytes of UTF-8. */
  minBytes: number;
  /** One of them must match; none means any text will do. */
  contentMarkers: RegExp[];
  /**
   * Goes into the agent's prompt as the description of what the file must satisfy.
   */
  artifactHint: string;
  /**
   * A sentence that the agent may repeat to the user once its tool has succeeded.
   */
  completionLine: string;
  /**
   * Shown to the agent as suggested sections. The check in `matchesPlanArtifactMarkers` does not
   * read them, so a new section that must be recognized needs a marker as well.
   */
  requiredSections: string[];
}

/**
 * The first form takes digits anywhere, as in '第3集'; the second takes any numeral, but only behind
 * a heading sign, as in '# 第三集'.
 */
const EPISODE_HEADING = /第\s*\d+\s*集|#\s*第.+集/;

/**
 * Their order is also the order of the rows in the delegation table at the end.
 */
export const planArtifactSpecs: readonly PlanArtifactSpec[] = [
  {
    primitiveId: 'researcher',
    fileName: 'research.md',
    minBytes: 150,
    contentMarkers: [
      /##\s*核心结论/i,
      /##\s*关键发现/i,
      /##\s*TVC\s*Category\s*Landscape/i,
      /TVC Category Landscape/i,
      /##\s*Platform\s*Brief/i,
      /Platform Brief/i,
      // In the user's language, whatever that is: a report has sections.
      /^##\s+\S[\s\S]*^##\s+\S/m,
    ],
    artifactHint:
      '完整 Markdown 研究报告（含核心结论、关键发现两节；TVC 含 TVC Category Landscape；信息流含 Platform Brief）',
    completionLine: '调研报告已完成，保存到 research.md。',
    requiredSections: [
      '核心结论、关键发现（二级标题，用用户的语言）',
      'TVC 项目：## TVC Category Landscape',
      '信息流项目：## Platform Brief',
    ],
  },
  {
    primitiveId: 'viralWriter',
    fileName: 'script.md',
    minBytes: 600,
    contentMarkers: [
      /Creative Concept|创意概念/i,
      /Beat|文学脚本/i,
      /Slogan/i,
      /Creative Directions|内容方向/i,
      EPISODE_HEADING,
    ],
    artifactHint:
      '单份文学脚本 Markdown（规范路径 script.md）：含创意概念 / Beat 文学脚本 / Slogan 等完整正文（单版本，禁止多 VERSION 套）',
    completionLine: '脚本已完成，保存到 script.md。',
    requiredSections: ['Creative Concept / 创意概念、Beat / 文学脚本、Slogan（或项目类型等价章节）'],
  },
  {
    primitiveId: 'storyboardMaster',
    fileName: 'storyboard.md',
    minBytes: 600,
    contentMarkers: [/镜|镜头|Shot|Scene|分镜|Shot List/i],
    artifactHint: '单套分镜 Markdown：含 Shot List（镜/镜头/Shot）等完整分镜章节',
    completionLine: '分镜方案已完成，保存到 storyboard.md。',
    requiredSections: ['Shot List（镜/镜头/Shot）等完整分镜章节'],
  },
  {
    primitiveId: 'promptMaster',
    fileName: 'assets-prompts.md',
    minBytes: 400,
    contentMarkers: [/prompt:/i, /aiImage|aiVideo|aiSfx/i],
    artifactHint:
      '单套资产提示词 Markdown：按 shot 列出 aiImage/aiVideo 条目；storyboard sfx 非 — 的 shot 附加 aiSfx（含 duration）',
    completionLine: '资产提示词已完成，保存到 assets-prompts.md。',
    requiredSections: [
      '至少一条 aiImage 或 aiVideo 的 prompt 条目（Graphic 镜头不需要；aiSfx 不可替代）',
      'storyboard sfx 非 — 的 shot 须有 aiSfx（含 duration）',
      'prompt 须模型就绪；叙事镜语言跟随 storyboard',
    ],
  },
  {
    primitiveId: 'assetGraphBuilder',
    fileName: 'canvas.json',
    minBytes: 80,
    contentMarkers: [],
    artifactHint: '合法 canvas.json（仅 JSON，含非空 nodes 数组；扁平单套镜头图）',
    completionLine: 'Canvas 节点图已完成，保存到 canvas.json。',
    requiredSections: ['合法 JSON', '非空 nodes 数组'],
  },
];

/**
 * `contentMarkers` replaces the plain markers, `moreMarkers` extends them. Use one or the other:
 * with both, the replacement wins and the additions are lost.
 */
type Adjustment = Partial<Pick<PlanArtifactSpec, 'artifactHint' | 'requiredSections' | 'contentMarkers'>> & {
  /** Added to the plain markers. */
  moreMarkers?: RegExp[];
};

/**
 * Steps without an entry keep the plain specification. The script's markers are replaced here, so
 * a text that only mentions a Slogan passes for a plain project but not for a short drama.
 */
const SHORT_DRAMA: Partial<Record<PlanPrimitiveId, Adjustment>> = {
  viralWriter: {
    artifactHint:
      '单份场次文学剧本 Markdown（episodes/*/script.md）：YAML frontmatter + 第N集正文（场号·地点·日夜内外 + △ 动作 + 角色对白）+ 文末 Dialogue Table / Continuity / Handoff',
    requiredSections: [
      'YAML frontmatter（episodeId / characterRefs / locationRefs 等）',
      '第N集场次正文（含 △ 与对白）',
      'Dialogue Table（speakerId | line | emotion | pause | charId）',
    ],
    // The last one is a scene number: "1-2、".
    contentMarkers: [EPISODE_HEADING, /△/, /Dialogue Table|speakerId/i, /\d+\s*-\s*\d+[、,，]/],
  },
  storyboardMaster: {
    artifactHint: '单套竖屏分镜 Markdown：§1–§7 或等价 Shot List（跟随唯一文学剧本）',
    requiredSections: [
      '单套 Shot List（镜/镜头/Shot）',
      'Speaker | Dialogue | characterRef | locationRef 等必填列',
    ],
  },
  promptMaster: {
    artifactHint: '单套资产提示词 Markdown：按 shot 列出 aiImage/aiVideo（跟随唯一分镜）',
    requiredSections: [
      '至少一条 aiImage 或 aiVideo 的 prompt 条目（Graphic 镜头不需要）',
      'prompt 须模型就绪；叙事镜语言跟随 storyboard',
    ],
  },
};

/**
 * Added markers widen the check, since one match is enough: a research report may match any of the
 * seven plain markers or the one added here.
 */
const VIRAL_REPLICATE: Partial<Record<PlanPrimitiveId, Adjustment>> = {
  researcher: { moreMarkers: [/##\s+Reference Structure Constraints/] },
  viralWriter: {
    artifactHint:
      '单套文学脚本 Markdown：## Reference Beat Map（或 ## N. Reference Beat Map）+ 完整 Final Copy',
    requiredSections: [
      '## Reference Beat Map（允许 ## N. 编号前缀）',
      'Creative Concept、Beat / 文学脚本、Slogan',
    ],
    moreMarkers: [/##\s+(?:\d+\.\s*)?Reference Beat Map/],
  },
  storyboardMaster: { requiredSections: ['单套 Shot List（镜/镜头/Shot）等完整分镜章节'] },
  promptMaster: { requiredSections: ['至少一条 aiImage 或 aiVideo 的 prompt 条目（Graphic 镜头不需要）'] },
};

/**
 * Letter case and blanks around the name do not matter, so ' Short_Drama ' is a short drama. An
 * absent or other type adjusts nothing.
 */
function adjustmentsOf(projectType: string | undefined) {
  const type = projectType?.trim().toLowerCase() ?? '';
  if (['short-drama', 'short_drama', 'shortdrama'].includes(type)) return SHORT_DRAMA;
  if (['viral-replicate', 'viral_replicate'].includes(type)) return VIRAL_REPLICATE;
  return {};
}

/** Nothing for a key that is no planning step. */
export function getPlanArtifactSpec(primitiveId: string): PlanArtifactSpec | undefined {
  return planArtifactSpecs.find((spec) => spec.primitiveId === primitiveId);
}

export function getProjectTypePlanArtifactSpec(
  primitiveId: string,
  projectType?: string,
): PlanArtifactSpec | undefined {
  const spec = getPlanArtifactSpec(primitiveId);
  if (!spec) return undefined;
  // `moreMarkers` is taken out first so that it does not end up as a property of the returned
  // specification.
  const { moreMarkers = [], ...adjustment }: Adjustment = adjustmentsOf(projectType)[spec.primitiveId] ?? {};
  // The order matters: the adjustment comes last, so its own `contentMarkers` override the joined
  // list, and fields that it does not name stay plain.
  return { ...spec, contentMarkers: [...spec.contentMarkers, ...moreMarkers], ...adjustment };
}

/** Whether a text looks like the document of that step at all. */
export function matchesPlanArtifactMarkers(primitiveId: string, text: string, projectType?: string): boolean {
  // A step without a specification gets an empty list and so passes, just as the canvas does. The
  // size in `minBytes` is not looked at here.
  const markers = getProjectTypePlanArtifactSpec(primitiveId, projectType)?.contentMarkers ?? [];
  // The markers must stay without the `g` flag: with it, `test` would remember its position and
  // the same text could pass once and fail the next time.
  return markers.length === 0 || markers.some((marker) => marker.test(text));
}

/** Appended to the prompt of a planning delegation; empty for other delegations. */
export function buildPlanArtifactOutputFormat(primitiveId: string, projectType?: string): string {
  const spec = getProjectTypePlanArtifactSpec(primitiveId, projectType);
  if (!spec) return '';
  // The canvas has writing tools of its own; the other documents are committed through one common
  // tool.
  const tool =
    spec.fileName === 'canvas.json'
      ? '结构化画布写入工具（`write_canvas_json`，增量修改用 `patch_canvas_json`）'
      : '`commit_plan_artifact`';
  // Begins with two line breaks because it is appended directly to an existing prompt.
  return [
    '\n\n【输出格式 — 与系统校验一致，必须严格遵守】',
    `必须调用 ${tool} 提交完整正文；聊天中的文字不会被保存为文件。`,
    `产物须满足：${spec.artifactHint}（文件 ${spec.fileName}）。`,
    '建议章节：',
    ...spec.requiredSections.map((section) => `- ${section}`),
    '',
    `工具成功后，只需给用户一段简短总结，可包含「${spec.completionLine}」与方案要点。`,
  ].join('\n');
}

/** What the orchestrator is told when a step's file fails its check; the kind is the validator's reason. */
export function buildPlanArtifactRepairInstructions(
  primitiveId: string,
  feedback: string,
  kind: string,
): string {
  // The plain specification is enough, as no project type changes a file name. An unknown step is
  // called 'output'.
  const fileName = getPlanArtifactSpec(primitiveId)?.fileName ?? 'output';
  return repairLines(primitiveId, fileName, feedback, kind).join('\n');
}

function repairLines(step: string, fileName: string, feedback: string, kind: string): string[] {
  // The wording of the feedback chooses the advice: with 过短, 缺失 or 未落盘 in it the step is continued
  // and completed, otherwise it is delegated anew for the whole text. Rewording the validator's
  // messages can therefore change the route.
  if (kind === 'missing') {
    return [
      `${fileName} 内容缺失或过短：${feedback}`,
      /过短|缺失|未落盘/.test(feedback)
        ? `请在同一 supervisor run 内继续委派 ${step}：系统会注入已落盘内容，要求其增量补全缺失章节，禁止从零重写。`
        : `请在同一 supervisor run 内重新委派 ${step} 产出完整正文，无需等待新的用户消息。`,
      '编排 agent 禁止代写正文，只负责路由、校验与格式修复。',
    ];
  }
  // Must stand before the general JSON case, which would also take the canvas and advise the local
  // repair that the orchestrator is forbidden here.
  if (kind === 'json' && fileName === 'canvas.json') {
    return [
      `canvas.json 语法或结构问题：${feedback}`,
      '请 B 级增量委派 assetGraphBuilder（mode: incremental）：prompt 须带增量委派协议；剧集项目须写明分集 id 与相对项目根目录的 canvas 路径。',
      '编排 agent 禁止自行调用 `repair_json_file`、`patch_canvas_json` 或 `write_canvas_json`。',
      '仅当 `nodes` 为空或文件缺失时，才 C 级全量委派 assetGraphBuilder。',
      '修复成功后回到委派流程，禁止自行产出后续产物。',
      '若下一产物缺失或过短，重新委派对应子 agent。',
    ];
  }
  if (kind === 'json') {
    return [
      `${fileName} JSON 语法问题：${feedback}`,
      '请用 `repair_json_file` 或工作区编辑工具局部修复，禁止用工作区写入工具整文件重写。',
      '修复成功后回到委派流程，禁止自行产出后续产物。',
    ];
  }
  // Takes every kind other than 'missing' and 'json', so a new kind of failure gets this advice
  // until it has a branch.
  return [
    `${fileName} 未通过语义/格式校验：${feedback}`,
    `请在同一 supervisor run 内重新委派 ${step}：读取现有文件，修正后通过 \`commit_plan_artifact\` 提交完整正文。`,
    '编排 agent 禁止用工作区写入或编辑工具修改规范规划产物。',
    '须在同一 supervisor run 内完成本次修复，不要结束输出，也不要等待新的用户消息。',
  ];
}

/**
 * The compiler demands an entry for each step. These short texts are separate from
 * `requiredSections` and ignore the project type, so a change to the sections has to be made in
 * both places.
 */
const SUGGESTED_SECTIONS: Record<PlanPrimitiveId, string> = {
  researcher: '核心结论 / 关键发现；TVC 另含 TVC Category Landscape，信息流另含 Platform Brief',
  viralWriter: '单份文学脚本：创意概念、Beat、Slogan（或项目类型等价章节）',
  storyboardMaster: '单套完整 Shot List',
  promptMaster: '按 shot 列出 aiImage/aiVideo；附加 aiSfx（含 duration）',
  assetGraphBuilder: '合法 JSON，非空 nodes',
};

/** The table above, told to the orchestrator. */
export const DELEGATION_OUTPUT_FORMAT_SECTION = [
  '## 委派产出格式（编排与子 agent 统一）',
  '',
  '文件已落盘的唯一依据，是子 agent 的写入工具（`commit_plan_artifact`，画布是 `write_canvas_json`、`patch_canvas_json` 或 `repair_json_file`）带有委派凭证的成功结果；聊天文字不会写入文件。',
  '',
  '### 各步落盘文件与建议章节',
  '',
  '| 委派 primitive | 文件 | 落盘正文建议章节 | 最小体积 |',
  '|---|---|---|---|',
  ...planArtifactSpecs.map(
    ({ primitiveId, fileName, minBytes }) =>
      `| ${primitiveId} | ${fileName} | ${SUGGESTED_SECTIONS[primitiveId]} | ≥${minBytes} 字节 |`,
  ),
  '',
  '### 校验与修复（编排 agent 职责）',
  '',
  '- 委派完成时，系统校验文件与凭证；未通过就按「修改路由」在同一 run 内重新委派所属子 agent。',
  '- canvas.json 的语法问题：prompt 以 `repair_json_file` 开头；仅当 `nodes` 为空或文件缺失时才全量重建。',
].join('\n');

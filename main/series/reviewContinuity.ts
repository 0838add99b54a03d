import type { ContinuityIssue, EpisodeSummary, SeriesCharacter, SeriesLocation } from '../../common/series';

/** An episode with the texts of its workspace; a missing one is empty. */
export interface ReviewedEpisode extends EpisodeSummary {
  script: string;
  storyboard: string;
  prompts: string;
}

export interface ReviewedSeries {
  characters: SeriesCharacter[];
  locations: SeriesLocation[];
  episodes: ReviewedEpisode[];
  /** Plot threads that the series bible still has to resolve. */
  unresolvedThreads: string[];
}

/** What is missing or contradicts itself in a short drama, by fixed rules. */
export function reviewContinuity(series: ReviewedSeries): ContinuityIssue[] {
  return [
    ...series.characters.flatMap(checkCharacter),
    ...series.locations.flatMap(checkLocation),
    ...series.episodes.flatMap((episode) => checkEpisode(episode, series)),
    ...checkScriptCoverage(series),
  ];
}

type Finding = [category: ContinuityIssue['category'], message: string, suggestedFix: string];

const warning = ([category, message, suggestedFix]: Finding, episodeId?: string): ContinuityIssue => ({
  severity: 'warning',
  category,
  ...(episodeId && { episodeId }),
  message,
  suggestedFix,
});
const error = (finding: Finding, episodeId: string): ContinuityIssue => ({
  ...warning(finding, episodeId),
  severity: 'error',
});

function checkCharacter(character: SeriesCharacter): ContinuityIssue[] {
  const { name } = character;
  const issues: ContinuityIssue[] = [];
  if (character.voiceStatus !== 'ready') {
    issues.push(
      warning(['dialogue', `角色 ${name} 缺少参考音频（声音克隆）`, '在角色库上传参考音频或从音色库选择']),
    );
  }
  if (!character.isSystem && character.anchorStatus !== 'ready') {
    issues.push(warning(['character', `角色 ${name} 缺少可用锚点图`, `为 ${name} 生成或上传锚点图`]));
  }
  if (character.fixedTraits.length === 0) {
    issues.push(warning(['prompt', `角色 ${name} 缺少 fixedTraits`, '补充外貌、身份、服装等稳定特征']));
  }
  return issues;
}

function checkLocation({ name, timeVariants }: SeriesLocation): ContinuityIssue[] {
  return timeVariants
    .filter(({ anchorStatus }) => anchorStatus !== 'ready')
    .map(({ label }) =>
      warning(['location', `场景 ${name} 的 ${label} 变体缺少锚点图`, `为 ${name} / ${label} 生成锚点图`]),
    );
}

function checkEpisode(episode: ReviewedEpisode, series: ReviewedSeries): ContinuityIssue[] {
  const { id, status, script, storyboard, prompts } = episode;
  const title = episode.title?.trim();
  const issues: ContinuityIssue[] = [];
  const warn = (...finding: Finding) => issues.push(warning(finding, id));
  const fail = (...finding: Finding) => issues.push(error(finding, id));

  if (!title) warn('plot', `${id} 缺少标题`, '补充分集标题');
  if (['needs_attention', 'failed'].includes(status)) {
    fail('plot', `${title || id} 当前状态为 ${status}`, '检查该集脚本、分镜或资产产出后重试');
  }
  if (!episode.logline?.trim()) {
    warn('plot', `${id} 缺少剧情梗概（logline）`, '在 project.json 补齐该集 logline，便于跨集长线检查');
  }
  if (!episode.cliffhanger?.trim()) {
    warn('plot', `${id} 缺少 cliffhanger 设计`, '补齐 cliffhanger，保证下一集追更动机');
  }
  if (!script) warn('plot', `${id} 缺少 script.md`, '先完成分集脚本再继续分镜与资产生成');
  if (!storyboard) warn('plot', `${id} 缺少 storyboard.md`, '根据脚本补齐竖屏分镜表');
  if (!prompts) warn('prompt', `${id} 缺少 assets-prompts.md`, '生成本集图像/视频提示词文件');

  if (script && storyboard) {
    const lines = countDialogueLines(script);
    const marks = storyboard.match(/\bdialogue\b/gi)?.length ?? 0;
    if (lines > 0 && marks < Math.max(1, Math.floor(lines * 0.3))) {
      warn(
        'dialogue',
        `${id} 台词覆盖不足（脚本台词 ${lines} 行，分镜 dialogue 标记 ${marks} 处）`,
        '检查分镜是否覆盖主要对白与反应镜头',
      );
    }
    for (const ref of findUnknownReferences(storyboard, 'char', series.characters)) {
      const fix = '修正 storyboard 的 characterRef，或补齐对应角色卡片';
      fail('character', `${id} 分镜引用了不存在的角色 ${ref}`, fix);
    }
    for (const ref of findUnknownReferences(storyboard, 'loc', series.locations)) {
      const fix = '修正 storyboard 的 locationRef，或补齐对应场景卡片';
      fail('location', `${id} 分镜引用了不存在的场景 ${ref}`, fix);
    }
  }
  if (prompts && !prompts.includes('asset://')) {
    const fix = '为角色/场景镜头补充 referenceImageUrls 或 asset:// 锚点';
    warn('prompt', `${id} 提示词缺少 identity anchor（asset://）`, fix);
  }
  if (EMOTION.test(prompts) && !hasVisibleEmotionCue(prompts)) {
    const fix = '将抽象情绪词改为可见特征（眼神、表情、肢体）';
    warn('prompt', `${id} 提示词包含情绪词，但缺少可视化动作/表情描写`, fix);
  }
  return issues;
}

/** Rows of tables with four columns or more, as dialogue tables are. */
function countDialogueLines(script: string): number {
  return script.split('\n').filter((line) => /^\|(?:[^|]+\|){4}/.test(line.trim())).length;
}

const EMOTION = /\b(?:sad|angry|happy|nervous|afraid|furious|excited|tearful)\b/i;

function hasVisibleEmotionCue(text: string): boolean {
  return /\b(?:eyes|face|expression|posture|gesture|hands|brow|mouth|tears|shoulders)\b/i.test(text);
}

/** The ids that a storyboard names and nobody has, each once. */
function findUnknownReferences(storyboard: string, prefix: string, known: { id: string }[]): string[] {
  const text = storyboard.toLowerCase();
  const ids = known.map(({ id }) => id.toLowerCase());
  const unknown = [...text.matchAll(new RegExp(`\\b${prefix}-[a-z0-9-]+\\b`, 'g'))].filter(
    ({ 0: ref, index }) =>
      // An id may go on in Chinese; text may do so too, right behind an id.
      !ids.some((id) => id === ref || (id.startsWith(ref) && text.startsWith(id, index))),
  );
  return [...new Set(unknown.map(([ref]) => ref))];
}

/** What was prepared and then appears in no episode. */
function checkScriptCoverage(series: ReviewedSeries): ContinuityIssue[] {
  const scripts = series.episodes.map(({ script }) => script.toLowerCase()).join('\n');
  const isUnused = (text: string) => !scripts.includes(text.toLowerCase());
  const characters = series.characters.filter((one) => one.anchorStatus === 'ready' && isUnused(one.id));
  const locations = series.locations.filter(({ id }) => isUnused(id));
  const threads = series.unresolvedThreads.map((thread) => thread.trim()).filter(isUnused);
  return [
    ...characters.map(({ name }) =>
      warning([
        'plot',
        `角色 ${name} 已建锚点但未在任何分集脚本中引用`,
        '检查角色是否应参与主线，或删除冗余角色设定',
      ]),
    ),
    ...locations.map(({ name }) =>
      warning(['plot', `场景 ${name} 未在任何分集脚本中引用`, '确认场景是否需要保留，或补充分集落地镜头']),
    ),
    ...threads.map((thread) =>
      warning([
        'plot',
        `长线伏笔未在分集脚本中体现：${thread}`,
        '在对应分集 script.md 补充该伏笔推进或回收节点',
      ]),
    ),
  ];
}

import type { InspirationSummaryConfig } from './ScheduledTask';

/** What the model is told when a digest has no instruction of its own. */
export const DEFAULT_SUMMARY_PROMPT = `你是一位信息策展助手。请根据以下 RSS 文章列表，生成一份结构化的中文日报：
- 按主题聚类，列出要点
- 标注值得深入阅读的 3-5 条并说明理由
- 语气简洁，适合快速浏览
- 使用 Markdown 格式`;

export const DEFAULT_SUMMARY_CONFIG: InspirationSummaryConfig = {
  scope: { mode: 'all' },
  lookback: { value: 24, unit: 'hours' },
};

/** Every day at eight. */
export const DEFAULT_SUMMARY_CRON = '0 8 * * *';

import { cutText } from '../../../../common/text';

// How a report is called, as a document and as a file.

const LONGEST_TITLE = 72;
const UNFIT_FOR_FILES = /[<>:"/\\|?*\u0000-\u001f]/g;
const FIRST_HEADING = /^#[^\S\n]+(.*)$/m;

/** Fit for a file name on every system. */
export function sanitizeReportTitle(text: string): string {
  const fit = text.replace(/^unknown_(\d+_)?/i, '').replace(UNFIT_FOR_FILES, '');
  return cutText(fit.replace(/\s+/g, ' ').trim(), LONGEST_TITLE);
}

function nameWithoutEnding(fileName: string): string {
  return sanitizeReportTitle(fileName.replace(/\.[^.]+$/, ''));
}

/** Models that do not know the title write "UNKNOWN": the name of the film stands in for it. */
export function normalizeVudeziReportTitle(markdown: string, videoName: string): string {
  return markdown.replace(FIRST_HEADING, (line, heading: string) => {
    if (!/unknown/i.test(heading)) return line;
    const quoted = /《([^》]*)》/.exec(heading)?.[1] ?? '';
    const title = sanitizeReportTitle(withoutUnknown(quoted)) || nameWithoutEnding(videoName) || '视频拉片';
    return `# 视频拉片报告：《${title}》`;
  });
}

/** The title of the film in the report's first heading; nothing when there is none. */
export function vudeziReportTitle(markdown: string): string | undefined {
  const heading = FIRST_HEADING.exec(markdown)?.[1]
    ?.trim()
    .replace(/^视频拉片报告\s*[:：]?\s*/, '');
  if (!heading) return undefined;
  const title = /《([^》]*)》/.exec(heading)?.[1] ?? heading.replace(/^["“『]/, '').replace(/["”』]$/, '');
  return sanitizeReportTitle(withoutUnknown(title.trim())) || undefined;
}

function withoutUnknown(title: string): string {
  return title.replace(/^unknown\s*/i, '');
}

export function vudeziReportFileName(videoName: string, markdown: string, now = new Date()): string {
  const title = vudeziReportTitle(normalizeVudeziReportTitle(markdown, videoName));
  return [formatLocalDate(now), title || nameWithoutEnding(videoName), '拉片报告']
    .filter(Boolean)
    .join('-')
    .concat('.docx');
}

/** "2025-03-05" */
export function formatLocalDate(date: Date): string {
  const [month, day] = [date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, '0'));
  return `${date.getFullYear()}-${month}-${day}`;
}

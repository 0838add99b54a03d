import { resolveInside } from '../../../../platform/files';
import { vudeziPersistRoot } from '../vudeziRunStore';
import { pathFromAssetServerUrl, pathsFromHookFrameUrls } from './assetServerPaths';
import { loadDocxImage } from './loadDocxImage';
import { formatLocalDate, normalizeVudeziReportTitle, vudeziReportTitle } from './reportTitles';

const VUDEZI_IMAGE_PLACEHOLDER_PREFIX = 'vudezi-image:';
const REPORT_CREATOR_NAME = 'Tessaloom';

/** The report as a Word document, with the pictures of the first seconds behind it. */
export async function exportVudeziReportToDocx(
  markdown: string,
  hookFrameUrls: readonly string[],
  videoName: string,
): Promise<Buffer> {
  const { markdownToDocx } = await import('./markdownToDocx');
  const report = normalizeVudeziReportTitle(markdown, videoName);
  const frames = pathsFromHookFrameUrls(hookFrameUrls);
  return markdownToDocx(appendHookFramesSection(report, frames), {
    title: vudeziReportTitle(report) ?? '视频拉片报告',
    creator: REPORT_CREATOR_NAME,
    lastModifiedBy: REPORT_CREATOR_NAME,
    description: `Tessaloom 拉片报告，导出日期 ${formatLocalDate(new Date())}`,
    async loadImage(url) {
      const path = url.startsWith(VUDEZI_IMAGE_PLACEHOLDER_PREFIX)
        ? frames[Number(url.slice(VUDEZI_IMAGE_PLACEHOLDER_PREFIX.length))]
        : pathFromAssetServerUrl(url);
      // A model has written the text, after a stranger's film: its links must not bring other files of this computer.
      const own = path && resolveInside(vudeziPersistRoot(), path);
      return own ? loadDocxImage(own) : undefined;
    },
  });
}

export function appendHookFramesSection(markdown: string, frames: readonly string[]): string {
  const text = markdown.trim();
  if (frames.length === 0) return text;
  const images = frames.map((_, i) => `![钩子帧 ${i + 1}](${VUDEZI_IMAGE_PLACEHOLDER_PREFIX}${i})`);
  return `${text}\n\n## 钩子帧\n\n${images.join('\n\n')}\n`;
}

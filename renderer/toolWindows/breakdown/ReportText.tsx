import { useTranslation } from '../../language';
import { useVudeziRunStore } from '../../stores';
import { MarkdownView, Notice, Thumbnail } from '../../widgets';

/** The report as it is read: what it lacks, the first seconds as a strip, and the text. */
export function ReportText() {
  const { t } = useTranslation();
  const { limitations, hookFrameUrls, reportMarkdown } = useVudeziRunStore();
  return (
    <article className="breakdown-text" aria-label={t('vudezi.report')}>
      {limitations && (
        <Notice tone="warning">
          <span>{limitations.replaceAll('。；', '；')}</span>
        </Notice>
      )}
      {hookFrameUrls.length > 0 && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: arrow keys move it sideways
        <section className="hook-frames" tabIndex={0} aria-label={t('vudezi.hookFrames')}>
          {hookFrameUrls.map((url) => (
            <Thumbnail key={url} url={url} width={128} alt={t('vudezi.hookFrames')} />
          ))}
        </section>
      )}
      <MarkdownView content={reportMarkdown} />
    </article>
  );
}

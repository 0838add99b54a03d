import type { VudeziReport } from '../../../common/breakdown';
import { useTranslation } from '../../language';
import { Dialog, MarkdownView, Notice, Thumbnail } from '../../widgets';

/** The report of a breakdown: what it lacks, the first seconds, and the text. */
export function VudeziReportDialog(props: { title: string; report: VudeziReport; onClose: () => void }) {
  const { t } = useTranslation();
  const { limitations, hookFrameUrls, reportMarkdown } = props.report;
  return (
    <Dialog title={props.title} onClose={props.onClose} width={860} className="breakdown-report">
      {limitations && (
        <Notice tone="warning">
          <span>{limitations}</span>
        </Notice>
      )}
      {hookFrameUrls && hookFrameUrls.length > 0 && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: arrow keys move it sideways
        <div className="breakdown-report__frames" tabIndex={0}>
          {hookFrameUrls.map((url) => (
            <Thumbnail key={url} url={url} width={152} alt={t('vudezi.hookFrames')} />
          ))}
        </div>
      )}
      <MarkdownView content={reportMarkdown} />
    </Dialog>
  );
}

/*
 * Fetches the bytes of a document and passes them to a PDF reader, loaded on first use, or to the
 * viewer for the other kinds. Waiting for the bytes and waiting for the PDF reader show the same
 * spinner, while a failed fetch ends in the notice for broken documents.
 */
import { lazy, Suspense } from 'react';
import { messageOf } from '../../../common/errors';
import { useTranslation } from '../../language';
import { useLoaded } from '../../stores';
import { mediaPageUrl, Spinner } from '../../widgets';
import { BrokenDocument } from './BrokenDocument';
import { documentKind } from './documentKinds';
import { OfficeDocumentViewer } from './OfficeDocumentViewer';
import './DocumentPreview.css';

const PdfPreview = lazy(() => import('./PdfPreview'));

interface DocumentPreviewProps {
  assetUrl: string;
  fileName: string;
  mimeType: string;
  onReveal?: () => void;
}

/** A document of any office kind. Nothing of it leaves this computer. */
export function DocumentPreview({ assetUrl, fileName, mimeType, onReveal }: DocumentPreviewProps) {
  const { t } = useTranslation();
  // The signal is passed on to the request, so that aborting it ends the download too.
  const loaded = useLoaded(assetUrl, (signal) => fetchDocument(assetUrl, signal));
  const loading = <Spinner label={t('previews.loadingDocument')} />;
  if (loaded.state === 'loading') return <div className="document-preview">{loading}</div>;
  if (loaded.state === 'failed') {
    return <BrokenDocument reason={messageOf(loaded.error, 'Failed to load document')} />;
  }
  const kind = documentKind(mimeType, fileName);
  return (
    <div className="document-preview">
      {kind === 'pdf' ? (
        <Suspense fallback={loading}>
          <PdfPreview bytes={loaded.value} />
        </Suspense>
      ) : (
        <OfficeDocumentViewer kind={kind} bytes={loaded.value} onReveal={onReveal} />
      )}
    </div>
  );
}

async function fetchDocument(url: string, signal: AbortSignal): Promise<ArrayBuffer> {
  const answer = await fetch(mediaPageUrl(url), { signal });
  // `fetch` also resolves for answers such as 404; unchecked, the body of an error page would be
  // read as the document.
  if (!answer.ok) throw new Error(`Failed to load document: ${answer.statusText}`);
  return answer.arrayBuffer();
}

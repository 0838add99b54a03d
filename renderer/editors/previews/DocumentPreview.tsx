import { TriangleAlert } from 'lucide-react';
import { lazy, Suspense, useEffect, useState } from 'react';
import { toPageUrl } from '../../../common/assets';
import { useTranslation } from '../../language';
import { messageOf } from '../../stores';
import { EmptyState, Spinner } from '../../widgets';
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

type Loaded =
  | { state: 'loading' }
  | { state: 'failed'; reason: string }
  | { state: 'ready'; bytes: ArrayBuffer; blobUrl: string };

/** A document of any office kind. Nothing of it leaves this computer. */
export function DocumentPreview({ assetUrl, fileName, mimeType, onReveal }: DocumentPreviewProps) {
  const { t } = useTranslation();
  const loaded = useDocumentBytes(assetUrl);
  const loading = <Spinner label={t('previews.loadingDocument')} />;
  if (loaded.state === 'loading') return <div className="document-preview">{loading}</div>;
  if (loaded.state === 'failed') {
    return (
      <EmptyState icon={<TriangleAlert size={24} />} title={t('previews.failed')} text={loaded.reason} />
    );
  }
  const kind = documentKind(mimeType, fileName);
  return (
    <div className="document-preview">
      {kind === 'pdf' ? (
        <Suspense fallback={loading}>
          <PdfPreview blobUrl={loaded.blobUrl} />
        </Suspense>
      ) : (
        <OfficeDocumentViewer kind={kind} bytes={loaded.bytes} onReveal={onReveal} />
      )}
    </div>
  );
}

function useDocumentBytes(url: string): Loaded {
  const [loaded, setLoaded] = useState<Loaded>({ state: 'loading' });
  useEffect(() => {
    const gone = new AbortController();
    let blobUrl = '';
    setLoaded({ state: 'loading' });
    load(url, gone.signal)
      .then((bytes) => {
        if (gone.signal.aborted) return;
        blobUrl = URL.createObjectURL(new Blob([bytes]));
        setLoaded({ state: 'ready', bytes, blobUrl });
      })
      .catch((error) => {
        if (!gone.signal.aborted)
          setLoaded({ state: 'failed', reason: messageOf(error, 'Failed to load document') });
      });
    return () => {
      gone.abort();
      URL.revokeObjectURL(blobUrl);
    };
  }, [url]);
  return loaded;
}

async function load(url: string, signal: AbortSignal): Promise<ArrayBuffer> {
  const answer = await fetch(toPageUrl(url), { signal });
  if (!answer.ok) throw new Error(`Failed to load document: ${answer.statusText}`);
  return answer.arrayBuffer();
}

import { FileQuestion, FolderOpen } from 'lucide-react';
import { lazy, Suspense } from 'react';
import { decodeText } from '../../../common/encoding';
import { useTranslation } from '../../language';
import { Button, EmptyState, Spinner } from '../../widgets';

// Each reader is large and for one kind of file.
const WordPreview = lazy(() => import('./WordPreview'));
const SheetsPreview = lazy(() => import('./SheetsPreview'));
const SlidesPreview = lazy(() => import('./slides/SlidesPreview'));

interface OfficeDocumentViewerProps {
  /** "docx", "xlsx" and the like. */
  kind: string;
  bytes: ArrayBuffer;
  /** Shows the file where it lies, for programs that can do more. */
  onReveal?: () => void;
}

/** Documents other than PDF, read and drawn in this window. */
export function OfficeDocumentViewer({ kind, bytes, onReveal }: OfficeDocumentViewerProps) {
  const { t } = useTranslation();
  return (
    <Suspense fallback={<Spinner label={t('previews.loadingViewer')} />}>
      {kind === 'docx' ? (
        <WordPreview bytes={bytes} />
      ) : kind === 'xlsx' || kind === 'csv' ? (
        <SheetsPreview bytes={bytes} isCsv={kind === 'csv'} />
      ) : kind === 'pptx' ? (
        <SlidesPreview bytes={bytes} />
      ) : kind === 'txt' ? (
        <pre className="document-preview__text">{decodeText(bytes)}</pre>
      ) : (
        <EmptyState
          icon={<FileQuestion size={28} strokeWidth={1.4} />}
          title={t('previews.unknownKind')}
          text={t('previews.unknownKindDesc')}
          action={
            onReveal && (
              <Button onClick={onReveal}>
                <FolderOpen size={16} />
                {t('previews.showInFolder')}
              </Button>
            )
          }
        />
      )}
    </Suspense>
  );
}

/*
 * Draws the first pages of a PDF at a width that follows the window. The bytes become an object
 * address for the PDF library, which calls back with a page count, an error or a request for a
 * password. That request puts a form in the spinner's place, and the answer goes back through the
 * callback kept in `lock`.
 */
import { TriangleAlert } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { Document, Page, PasswordResponses } from 'react-pdf';
import { useTranslation } from '../../language';
import { Button, EmptyState, Field, Input, Spinner, useObjectUrl } from '../../widgets';
import { PDF_OPTIONS } from './pdfFiles';

const MAX_PAGES = 10;
const MAX_WIDTH = 900;
const WINDOW_SHARE = 0.7;
const { INCORRECT_PASSWORD } = PasswordResponses;

/** The first pages of a PDF file. */
export default function PdfPreview({ bytes }: { bytes: ArrayBuffer }) {
  const { t } = useTranslation();
  // The memo keeps one blob for the same bytes; a new one at each render would look like another
  // file.
  const address = useObjectUrl(useMemo(() => new Blob([bytes]), [bytes]));
  const width = usePageWidth();
  const [count, setCount] = useState(0);
  const [error, setError] = useState<string>();
  const [lock, setLock] = useState<Lock>();
  // Zero until the file has loaded, so no pages are asked for before. A file of 25 pages draws 10,
  // and the foot gives both numbers.
  const drawn = Math.min(count, MAX_PAGES);

  if (error) {
    return (
      <EmptyState icon={<TriangleAlert size={24} />} title={t('previews.pdfFailed', { message: error })} />
    );
  }
  const loading = lock ? (
    <PasswordForm
      isRefused={lock.isRefused}
      onEnter={(password) => {
        // The form goes first, so the spinner is back while the password is tried. After a wrong
        // one the library asks again, and the form returns with its error.
        setLock(undefined);
        lock.open(password);
      }}
    />
  ) : (
    <span className="pdf-preview__waiting">
      <Spinner label={t('previews.loadingPdf')} />
    </span>
  );
  return (
    <Document
      className="pdf-preview"
      file={address}
      options={PDF_OPTIONS}
      // With it a broken file would take the whole page down instead of calling back.
      suspense={false}
      // Its own question would stop the whole window until it is answered.
      onPassword={(open, reason) => setLock({ open, isRefused: reason === INCORRECT_PASSWORD })}
      loading={loading}
      noData={loading}
      onLoadSuccess={({ numPages }) => setCount(numPages)}
      onLoadError={({ message }) => setError(message)}
    >
      {Array.from({ length: drawn }, (_, index) => (
        <Page
          // biome-ignore lint/suspicious/noArrayIndexKey: pages keep their order
          key={index}
          pageNumber={index + 1}
          width={width}
          renderAnnotationLayer={false}
          renderTextLayer={false}
          loading=""
        />
      ))}
      {count > 0 && <footer className="pdf-preview__foot">{t('previews.pages', { drawn, count })}</footer>}
    </Document>
  );
}

interface Lock {
  open: (password: string) => void;
  isRefused: boolean;
}

function PasswordForm({ isRefused, onEnter }: { isRefused: boolean; onEnter: (password: string) => void }) {
  const { t } = useTranslation();
  return (
    <form
      className="pdf-preview__lock"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        onEnter(String(new FormData(event.currentTarget).get('password')));
      }}
    >
      <Field label={t('previews.pdfPassword')} error={isRefused && t('previews.pdfPasswordRefused')}>
        <Input autoFocus type="password" name="password" autoComplete="off" />
      </Field>
      <Button type="submit">{t('common.confirm')}</Button>
    </form>
  );
}

/**
 * A window 1000 wide gives pages of 700; one of 1600 would give 1120 and is held at 900.
 */
const measure = () => Math.min(window.innerWidth * WINDOW_SHARE, MAX_WIDTH);

function usePageWidth(): number {
  const [width, setWidth] = useState(measure);
  useEffect(() => {
    const follow = () => setWidth(measure());
    window.addEventListener('resize', follow);
    return () => window.removeEventListener('resize', follow);
  }, []);
  return width;
}

import { FileDiff } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from '../../language';
import { Button, Dialog, Notice } from '../../widgets';
import type { TextDocument } from './TextDocument';
import type { TextSource } from './TextSource';
import { useTextDocuments } from './useTextDocuments';
import './OtherVersionNotice.css';

/** Tells that a file changed under unsaved typing, and lets its user choose between the two texts. */
export function OtherVersionNotice({ source, document }: { source: TextSource; document: TextDocument }) {
  const { t } = useTranslation();
  const [isComparing, setComparing] = useState(false);
  const { content, otherContent } = document;
  if (otherContent === undefined) return null;
  const choose = (choice: 'typed' | 'file') => {
    setComparing(false);
    useTextDocuments.getState().choose(source, choice);
  };
  return (
    <div className="other-version">
      <Notice tone="warning">
        <span className="other-version__text">{t('fileEditor.otherVersion.notice')}</span>
        <Button onClick={() => setComparing(true)}>
          <FileDiff size={14} />
          {t('fileEditor.otherVersion.compare')}
        </Button>
      </Notice>
      {isComparing && (
        <Dialog
          title={t('fileEditor.otherVersion.title')}
          subtitle={t('fileEditor.otherVersion.subtitle')}
          width={980}
          onClose={() => setComparing(false)}
        >
          <div className="other-version__columns">
            <Version title={t('fileEditor.otherVersion.typed')} text={content} other={otherContent}>
              <Button tone="primary" onClick={() => choose('typed')}>
                {t('fileEditor.otherVersion.keepTyped')}
              </Button>
            </Version>
            <Version title={t('fileEditor.otherVersion.file')} text={otherContent} other={content}>
              <Button onClick={() => choose('file')}>{t('fileEditor.otherVersion.takeFile')}</Button>
            </Version>
          </div>
        </Dialog>
      )}
    </div>
  );
}

interface VersionProps {
  title: string;
  text: string;
  other: string;
  children: React.ReactNode;
}

function Version({ title, text, other, children }: VersionProps) {
  const otherLines = new Set(other.split('\n').map((line) => line.trim()));
  return (
    <section className="other-version__column">
      <header>
        <h3>{title}</h3>
        {children}
      </header>
      <pre>
        {text.split('\n').map((line, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines stay as they are
          <span key={index} data-differs={(line.trim() !== '' && !otherLines.has(line.trim())) || undefined}>
            {line}
            {'\n'}
          </span>
        ))}
      </pre>
    </section>
  );
}

import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from '../../language';
import type { OpenedFile } from '../../stores';
import { IconButton, joinClassNames } from '../../widgets';
import '../documents/EditorPage.css';

/** A file that is open, and how to leave it; a page of the project is left by going to another. */
export interface FilePlace {
  projectId: string;
  file: OpenedFile;
  onClose?: () => void;
}

interface FilePageProps extends FilePlace {
  /** Stands between the name and the button that closes the file. */
  head?: ReactNode;
  foot?: ReactNode;
  /** Lie over the lower edge of what is shown. */
  messages?: ReactNode;
  isScrolling?: boolean;
  children: ReactNode;
}

/** Name, tools and content of an open file. */
export function FilePage({ file, onClose, head, foot, messages, isScrolling, children }: FilePageProps) {
  const { t } = useTranslation();
  return (
    <section className="editor-page">
      <header className="editor-page__head">
        <h2 title={file.path}>{file.name}</h2>
        {head}
        {onClose && (
          <IconButton label={t('fileEditor.close')} onClick={onClose}>
            <X size={16} />
          </IconButton>
        )}
      </header>
      <div className={joinClassNames('editor-page__body', isScrolling && 'editor-page__body--scrolling')}>
        {children}
      </div>
      {messages && <div className="editor-page__messages">{messages}</div>}
      {foot && <footer className="editor-page__foot">{foot}</footer>}
    </section>
  );
}

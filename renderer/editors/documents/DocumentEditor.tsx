/*
 * Joins the Markdown editor to the store of text documents: content comes in through props, and
 * typing goes back to the store under the document's source. The picture button in the toolbar
 * reaches the same editor through a shared ref and inserts a link to the chosen asset.
 */
import { ImagePlus } from 'lucide-react';
import { type ReactNode, type RefObject, useRef, useState } from 'react';
import { toProjectAssetUrl } from '../../../common/assets';
import { useTranslation } from '../../language';
import { useProjectStore } from '../../stores';
import { IconButton } from '../../widgets';
import { AssetPickerModal } from '../assets/AssetPickerModal';
import { MarkdownEditor, type MarkdownEditorHandle } from '../markdown/MarkdownEditor';
import type { TextDocument } from './TextDocument';
import type { TextSource } from './TextSource';
import { useTextDocuments } from './useTextDocuments';

interface DocumentEditorProps {
  source: TextSource;
  document: TextDocument;
  contentClassName?: string;
  /** Stands at the end of the bar. */
  children?: ReactNode;
}

/** A Markdown document in its editor, with the project's pictures at hand. */
export function DocumentEditor({ source, document, contentClassName, children }: DocumentEditorProps) {
  const editor = useRef<MarkdownEditorHandle>(null);
  // The key gives another source a fresh editor, so the state inside the editor doesn't carry over
  // from one text to the next.
  return (
    <MarkdownEditor
      key={source.key}
      textKey={source.key}
      ref={editor}
      content={document.content}
      onChange={(markdown) => useTextDocuments.getState().type(source, markdown)}
      contentClassName={contentClassName}
      folder={source.folder}
      toolbarExtra={
        <>
          <InsertPictureButton editor={editor} />
          {children}
        </>
      }
    />
  );
}

function InsertPictureButton({ editor }: { editor: RefObject<MarkdownEditorHandle | null> }) {
  const { t } = useTranslation();
  const [isPicking, setPicking] = useState(false);
  return (
    <>
      <IconButton label={t('fileEditor.markdown.insertPicture')} onClick={() => setPicking(true)}>
        <ImagePlus size={16} />
      </IconButton>
      {isPicking && (
        <AssetPickerModal
          allowedFilters={['image']}
          onClose={() => setPicking(false)}
          onSelect={(asset) => {
            setPicking(false);
            // Read at the moment of choosing. The assertion relies on a project being open while
            // its document is edited.
            const url = toProjectAssetUrl(useProjectStore.getState().activeProject!.id, asset);
            // Square brackets would disturb the alt text of the Markdown picture, so "shot
            // [1].png" is written as "shot 1.png". If the editor is gone by now, nothing is
            // inserted.
            editor.current?.insertMarkdown(`![${asset.name.replace(/[[\]]/g, '')}](${url})`);
          }}
        />
      )}
    </>
  );
}

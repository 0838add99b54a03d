/*
 * Shows the typed text on the left and the file's text on the right in a merge view, where an
 * arrow copies a single change from the file into the typed text. The merge view keeps the result
 * itself; React reads it through a ref when the user keeps the typed text. Taking the file passes
 * no text on.
 */
import { MergeView } from '@codemirror/merge';
import { EditorState } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { useEffect, useRef } from 'react';
import { useTranslation } from '../../language';
import { Button } from '../../widgets';
import { takeLineEnds } from './lineEnds';
import './TextComparison.css';

interface TextComparisonProps {
  typed: string;
  file: string;
  /** The typed text with those changes of the file that the user has taken over. */
  onKeepTyped: (text: string) => void;
  onTakeFile: () => void;
}

/** Two versions of a text side by side. Of a long one only the places that differ are shown. */
export default function TextComparison({ typed, file, onKeepTyped, onTakeFile }: TextComparisonProps) {
  const { t } = useTranslation();
  const place = useRef<HTMLDivElement>(null);
  // Holds a function, not the text, so changes taken over are read at the click and need no
  // render.
  const text = useRef(() => typed);

  useEffect(() => {
    const label = (key: string) => t(`fileEditor.otherVersion.${key}`);
    // Neither side can be typed in. The arrows still work, because read-only holds back the user's
    // input and not changes made by the program.
    const version = (doc: string, name: string) => ({
      doc,
      extensions: [
        EditorState.readOnly.of(true),
        EditorView.editable.of(false),
        EditorView.lineWrapping,
        EditorView.contentAttributes.of({ 'aria-label': label(name) }),
        EditorState.phrases.of({ '$ unchanged lines': label('sameLines') }),
      ],
    });
    const view = new MergeView({
      parent: place.current!,
      a: version(typed, 'typed'),
      b: version(file, 'file'),
      collapseUnchanged: {},
      gutter: false,
      revertControls: 'b-to-a',
      renderRevertControl() {
        const button = document.createElement('button');
        button.type = 'button';
        button.textContent = '←';
        button.title = label('takeChange');
        button.setAttribute('aria-label', button.title);
        // The kit listens to the mouse alone.
        button.addEventListener('click', ({ detail }) => {
          // A press of Enter or Space gives a click with detail 0, which is passed on as the
          // mousedown the kit waits for. A mouse click has detail 1 or more and has already sent
          // its own, so without the check the change would be taken twice. It has to bubble, since
          // the kit listens on a parent element.
          if (detail === 0) button.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
        });
        return button;
      },
    });
    const { doc } = view.a.state;
    // Documents in CodeMirror are immutable, so the same object means nothing was taken over, and
    // the typed text goes back untouched. Otherwise toString joins lines with "\n", and
    // takeLineEnds gets the typed text as the model for the line ends.
    text.current = () =>
      view.a.state.doc === doc ? typed : takeLineEnds(view.a.state.doc.toString(), typed);
    // Also runs when either text changes: the view is then built anew, and changes taken over so
    // far are dropped with the old one.
    return () => view.destroy();
  }, [typed, file, t]);

  return (
    <div className="text-comparison">
      <header>
        <h3>{t('fileEditor.otherVersion.typed')}</h3>
        <Button tone="primary" onClick={() => onKeepTyped(text.current())}>
          {t('fileEditor.otherVersion.keepTyped')}
        </Button>
      </header>
      <header>
        <h3>{t('fileEditor.otherVersion.file')}</h3>
        <Button onClick={onTakeFile}>{t('fileEditor.otherVersion.takeFile')}</Button>
      </header>
      <div ref={place} className="text-comparison__texts" />
    </div>
  );
}

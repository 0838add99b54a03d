/*
 * Shows a visual spec, held as JSON text, as a form beside a gallery panel for the chosen style.
 * The text is the only copy of the spec: it is parsed into fields, and an edit to a field writes
 * the whole spec back through `onChange`, to come in again as new `content`. The gallery store
 * supplies style labels and default anchors, and is loaded again when the type of the active
 * project changes. Text that cannot be parsed gets a notice in place of the form.
 */
import { useEffect, useMemo, useRef } from 'react';
import { messageOf } from '../../../common/errors';
import { ASPECT_RATIOS, VISUAL_STYLES, type VisualSpec } from '../../../common/visualSpec';
import { useTranslation } from '../../language';
import { useProjectStore } from '../../stores';
import { Field, FieldGroup, Notice, Select, TextArea } from '../../widgets';
import { resolveStyleDefaultPromptAnchor, visualStyleLabel } from '../gallery/galleryEntries';
import { useVisualSpecGalleryStore } from '../gallery/useVisualSpecGalleryStore';
import { VisualSpecGalleryPanel } from '../gallery/VisualSpecGalleryPanel';
import { readVisualSpecDraft, writeVisualSpecText } from './visualSpecText';
import './VisualSpecEditor.css';

interface VisualSpecEditorProps {
  /** The whole spec as JSON. */
  content: string;
  /**
   * Gets the complete new text after each edit, not just the changed field.
   */
  onChange: (content: string) => void;
}

/** Frame and look of a project's pictures, as a form. */
export function VisualSpecEditor({ content, onChange }: VisualSpecEditorProps) {
  const { t, language } = useTranslation();
  // Exactly one of the two is set, and parsing is repeated only when the text differs.
  const { spec, error } = useMemo(() => readSpec(content), [content]);
  const text = (key: string) => t(`fileEditor.visualSpec.${key}`);
  const projectType = useProjectStore((state) => state.activeProject?.projectType);
  const { entries, loading, error: galleryError } = useVisualSpecGalleryStore();
  // `void` drops the promise, since React would take a returned value for a cleanup function.
  // `load` keeps its failure in the store, which hands it to the panel as `galleryError`.
  useEffect(() => void useVisualSpecGalleryStore.getState().load(projectType), [projectType]);
  // The anchor each style had when it was left, for as long as this editor is mounted. Nothing
  // drawn depends on it, so a ref does.
  const leftAnchors = useRef<Partial<Record<VisualSpec['style'], string>>>({});
  if (!spec) return <Notice tone="danger">{error || text('parseError')}</Notice>;
  // Starts from the spec of this render, so fields that belong together must go in one call: a
  // second call in the same render would undo the first.
  const change = (changes: Partial<VisualSpec>) => onChange(writeVisualSpecText({ ...spec, ...changes }));

  /** An anchor describes its style: the old one would speak against the new, and comes back with its own. */
  const changeStyle = (style: VisualSpec['style']) => {
    // Must be noted before the change. With noir and "fog", going to anime stores "fog" under
    // noir, and returning to noir finds it again.
    leftAnchors.current[spec.style] = spec.promptAnchor;
    // `??` and not `||`: an anchor that was left empty comes back empty instead of being replaced
    // by the default.
    const promptAnchor = leftAnchors.current[style] ?? resolveStyleDefaultPromptAnchor(style, entries);
    change({ style, promptAnchor });
  };

  return (
    <div className="visual-spec">
      <div className="visual-spec__form">
        <dl className="visual-spec__meta" aria-label={text('meta')}>
          {[
            ['revision', spec.revision],
            ['source', text(`sources.${spec.source}`)],
            ['updatedAt', new Date(spec.updatedAt).toLocaleString(language)],
          ].map(([key, value]) => (
            <div key={key}>
              <dt>{text(String(key))}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
        <div className="visual-spec__row">
          <FieldGroup label={text('aspectRatio')} hint={text('aspectRatioHint')}>
            <Select
              label={text('aspectRatio')}
              value={spec.aspectRatio}
              options={ASPECT_RATIOS.map((value) => ({ value, label: value }))}
              onChange={(aspectRatio) => change({ aspectRatio })}
            />
          </FieldGroup>
          <FieldGroup label={text('style')}>
            <Select
              label={text('style')}
              value={spec.style}
              options={VISUAL_STYLES.map((value) => ({
                value,
                label: visualStyleLabel(value, entries, language, text(`styles.${value}`)),
              }))}
              onChange={changeStyle}
            />
          </FieldGroup>
        </div>
        <Field
          label={text('promptAnchor')}
          hint={text('promptAnchorHint')}
          error={spec.promptAnchor.trim() === '' && text('promptAnchorRequired')}
        >
          <TextArea
            rows={4}
            value={spec.promptAnchor}
            onChange={({ target }) => change({ promptAnchor: target.value })}
          />
        </Field>
        <Field label={text('notes')}>
          <TextArea
            rows={3}
            placeholder={text('notesPlaceholder')}
            value={spec.notes ?? ''}
            onChange={({ target }) => change({ notes: target.value || undefined })}
          />
        </Field>
      </div>
      <VisualSpecGalleryPanel style={spec.style} entries={entries} loading={loading} error={galleryError} />
    </div>
  );
}

/**
 * Turns a parse failure into a value, so that rendering does not throw. An empty message makes the
 * editor fall back to its own `parseError` text.
 */
function readSpec(content: string): { spec?: VisualSpec; error?: string } {
  try {
    // The draft reader accepts an empty anchor, so the form stays open while the user clears that
    // field and shows the error beside it.
    return { spec: readVisualSpecDraft(content) };
  } catch (error) {
    return { error: messageOf(error, '') };
  }
}

/*
 * Lets the user pick a stage or type a name, and writes `content` to the document this stands for.
 * The target is derived from the choice at each render. `write` first looks whether a document is
 * there; if so, it only keeps the path in `replaced`, which shows the question and turns the main
 * button into the one that replaces. Every new choice goes through `choose`, which takes the
 * question back, so that a yes to one document cannot be spent on another.
 */
import { useState } from 'react';
import { messageOf } from '../../../common/errors';
import { getShownPipelineStages } from '../../../common/pipeline';
import { documentPlace } from '../../../common/project';
import { StageIcon } from '../../chat';
import { useTranslation } from '../../language';
import { usePlace, useProjectStore } from '../../stores';
import { Button, Dialog, Field, Input, Notice } from '../../widgets';
import { hasDocument, type Target, writeDocument } from './writeDocument';
import './WriteDocumentModal.css';

interface WriteDocumentModalProps {
  content: string;
  onClose: () => void;
}

/** Writes a text into a document of the project: that of a stage, or one with a name of its own. */
export function WriteDocumentModal({ content, onClose }: WriteDocumentModalProps) {
  const { t } = useTranslation();
  const text = (key: string, values = {}) => t(`canvas.aiText.${key}`, values);
  const pipelineKind = useProjectStore((state) => state.activeProject?.pipelineKind);
  const [stageId, setStageId] = useState<string>();
  const [name, setName] = useState('');
  const [isBusy, setBusy] = useState(false);
  const [failure, setFailure] = useState<string>();
  /** The document that is there already, until the user has said what happens to it. */
  const [replaced, setReplaced] = useState<string>();

  // A blank name gives an empty string and with it no target, which disables the button.
  const wanted = stageId ?? name.trim();
  const place = usePlace();
  // The ending is added only where it is absent: both `notes/brief` and `notes/brief.md` lead to
  // `notes/brief.md`. A stage id serves as a file name in the same way, so `research` becomes
  // `research.md`.
  const target: Target | undefined =
    place && wanted
      ? { stageId, ...documentPlace(place, /\.md$/.test(wanted) ? wanted : `${wanted}.md`) }
      : undefined;

  async function write(mayReplace: boolean): Promise<void> {
    // The form can be submitted with the Enter key, which does not pass the disabled button, so
    // the check is needed here too.
    if (!target || isBusy) return;
    setBusy(true);
    setFailure(undefined);
    // The question goes before the attempt. If replacing fails, the next press looks and asks
    // again.
    setReplaced(undefined);
    try {
      // Leaves the dialog open with the question; `finally` still ends the busy state.
      if (!mayReplace && (await hasDocument(target))) return setReplaced(target.path);
      await writeDocument(target, content);
      onClose();
    } catch (error) {
      // The dialog stays open with its choice, so the user can try again.
      setFailure(messageOf(error, t('common.saveFailed')));
    } finally {
      setBusy(false);
    }
  }
  function choose(choice: { stageId?: string; name?: string }): void {
    // Both are set each time: a stage empties the name, and typing lets go of the stage.
    setStageId(choice.stageId);
    setName(choice.name ?? '');
    setReplaced(undefined);
  }

  return (
    <Dialog
      title={text('writeDocument')}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button
            tone={replaced ? 'danger' : 'primary'}
            disabled={!target || isBusy}
            onClick={() => void write(replaced !== undefined)}
          >
            {isBusy ? t('common.saving') : replaced ? text('replace') : t('common.confirm')}
          </Button>
        </>
      }
    >
      <form
        className="write-document"
        onSubmit={(event) => {
          // Otherwise the browser would submit the form itself and load the page anew.
          event.preventDefault();
          // Enter does not answer the question; replacing takes a press of the button.
          if (!replaced) void write(false);
        }}
      >
        <fieldset>
          <legend>{text('selectDocument')}</legend>
          {getShownPipelineStages(pipelineKind).map((stage) => (
            <button
              key={stage.stageId}
              type="button"
              aria-pressed={stage.stageId === stageId}
              className="write-document__stage"
              onClick={() => choose({ stageId: stage.stageId })}
            >
              <StageIcon stageId={stage.stageId} />
              {t(stage.labelKey, stage.stepName)}
            </button>
          ))}
        </fieldset>
        <p className="write-document__or">{t('common.or')}</p>
        <Field label={text('customDocName')}>
          <Input
            value={name}
            placeholder={text('customDocPlaceholder')}
            onChange={({ target: { value } }) => choose({ name: value })}
          />
        </Field>
        {replaced && <Notice tone="warning">{text('replaceQuestion', { name: replaced })}</Notice>}
        {failure && <Notice tone="danger">{failure}</Notice>}
      </form>
    </Dialog>
  );
}

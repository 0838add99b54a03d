/*
 * Edits the document of one pipeline stage and deals with what a change means for the stages after
 * it. A successful save opens a question: keep the later stages as they are, or mark them stale.
 * Either answer leaves the page. The stage comes from the project store, its text from the text
 * store, and the status in the header from the stage's source.
 */
import { ArrowLeft, Maximize2, Minimize2, X } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { messageOf } from '../../../common/errors';
import { ownValue } from '../../../common/json';
import { findStageByStageId } from '../../../common/pipeline';
import { type Place, placeFields, placeKey } from '../../../common/project';
import { useTranslation } from '../../language';
import {
  projectRoutes,
  STAGE_STATUS_LABEL_KEYS,
  type StageContext,
  usePlace,
  useProjectStore,
} from '../../stores';
import { Button, Dialog, Dot, IconButton, Notice, Spinner, type Tone } from '../../widgets';
import { DocumentEditor } from './DocumentEditor';
import { OtherVersionNotice } from './OtherVersionNotice';
import { SaveButton } from './SaveButton';
import { markLaterStagesStale, markStageStale, useStageSource } from './stageSource';
import { useSaveShortcut } from './useSaveShortcut';
import { useTextDocument } from './useTextDocument';
import { useTextDocuments } from './useTextDocuments';
import './EditorPage.css';
import './StageEditor.css';

/**
 * A status without an entry, such as 'unknown', gives the dot no tone.
 */
const STATUS_TONES: Partial<Record<string, Tone>> = {
  ready: 'success',
  stale: 'warning',
  generating: 'accent',
  failed: 'danger',
};

/** The document of the pipeline stage that the chat has asked to edit. */
export function StageEditor() {
  const place = usePlace();
  const stage = useProjectStore((state) => state.editingStage);
  // The key changes with the place or the stage, so an error, an open question or the full size
  // doesn't pass over to another stage.
  return place && stage && <Stage key={placeKey(place) + stage.stageId} place={place} stage={stage} />;
}

function Stage({ place, stage }: { place: Place; stage: StageContext }) {
  const { projectId } = place;
  const { t, language } = useTranslation();
  const navigate = useNavigate();
  const { stageId, stageName } = stage;
  const { source, header } = useStageSource(place, stageId);
  const document = useTextDocument(projectId, source);
  const [failure, setFailure] = useState<string>();
  const [isFull, setFull] = useState(false);
  const [isAsking, setAsking] = useState(false);
  const { read, save } = useTextDocuments.getState();
  // Unlike in the episode workspace, there is no check for changes here: saving an unchanged stage
  // also counts and leads to the question.
  useSaveShortcut(store);

  // The steps depend on their order. An old failure is cleared first, and a save that didn't
  // succeed ends here, so the question about later stages is asked after a real save alone. It is
  // raised before the document is read again, so it doesn't wait for that.
  async function store() {
    setFailure(undefined);
    if (!(await save(source))) return;
    setAsking(true);
    await read(source);
  }
  async function markThisStale() {
    try {
      await markStageStale(placeFields(place), stageId);
      // Reads again after the mark, so the page can show the new status. An error thrown by either
      // step lands in `failure`.
      await read(source);
    } catch (error) {
      setFailure(messageOf(error, t('common.error')));
    }
  }
  // Also clears the stage in the store. Otherwise it would remain the one being edited after the
  // page is left.
  function close() {
    navigate(projectRoutes.overview(projectId));
    useProjectStore.getState().setEditingStage(null);
  }
  // Closes first, so the user doesn't wait for the marking. By the time it fails, this page may be
  // gone and its notice with it, so the error goes to the console.
  async function markDownstreamStale() {
    close();
    try {
      await markLaterStagesStale(placeFields(place), stageId);
    } catch (error) {
      console.error('[StageEditor] Failed to mark downstream stale:', error);
    }
  }

  // One message at a time: a failed action on this page comes before a failed save, and that
  // before a failed read.
  const error = failure ?? document.saveError ?? document.readError;
  // Stays undefined until there is a header, which hides the status. A value without a label of
  // its own turns into 'unknown', so the lookup of the label below finds a key.
  const status = header && (ownValue(STAGE_STATUS_LABEL_KEYS, header.status) ? header.status : 'unknown');
  return (
    <section className="editor-page stage-editor" data-full={isFull || undefined}>
      <header className="editor-page__head">
        <IconButton label={t('stageEditor.backToPipeline')} onClick={close}>
          <ArrowLeft size={16} />
        </IconButton>
        <h2>{t(findStageByStageId(stageId)?.labelKey ?? stageName)}</h2>
        <p className="editor-page__subtitle tl-one-line">{t('stageEditor.subtitle')}</p>
        {status && (
          <span className="editor-page__status editor-page__status--stage">
            <Dot tone={STATUS_TONES[status]} />
            {t(STAGE_STATUS_LABEL_KEYS[status])}
            {header.updatedAt &&
              ` · ${new Date(header.updatedAt).toLocaleString(language, { dateStyle: 'short', timeStyle: 'short' })}`}
          </span>
        )}
        <IconButton
          label={t(isFull ? 'stageEditor.leaveFullSize' : 'stageEditor.fullSize')}
          onClick={() => setFull(!isFull)}
        >
          {isFull ? <Minimize2 size={16} /> : <Maximize2 size={16} />}
        </IconButton>
        <Button onClick={() => void markThisStale()}>{t('stageEditor.markStale')}</Button>
        <SaveButton document={document} onSave={() => void store()} savesUnchanged />
        <IconButton label={t('common.close')} onClick={close}>
          <X size={16} />
        </IconButton>
      </header>
      {document.isLoading ? (
        <Spinner label={t('common.loading')} />
      ) : (
        <DocumentEditor
          source={source}
          document={document}
          contentClassName="stage-editor__mdx-editor-container"
        />
      )}
      <div className="editor-page__messages">
        {error && <Notice tone="danger">{error}</Notice>}
        <OtherVersionNotice source={source} document={document} />
      </div>
      {isAsking && (
        <Dialog
          title={t('stageEditor.downstreamPrompt')}
          onClose={() => setAsking(false)}
          footer={
            <>
              <Button onClick={close}>{t('stageEditor.keepDownstream')}</Button>
              <Button tone="primary" onClick={() => void markDownstreamStale()}>
                {t('stageEditor.markDownstreamStale')}
              </Button>
            </>
          }
        />
      )}
    </section>
  );
}

/*
 * Runs the lint for a place and lets the user go on to a render or to the studio once the check
 * has given a result. Three sources meet in the dialog: the check, the state of the film, and the
 * progress of the confirmed action in useConfirm. Findings do not block the button; a check that
 * is loading or could not run does. The film's state adds warnings in render mode only.
 */
import { useState } from 'react';
import { DEFAULT_EXPORT_PATH, nextGeneration } from '../../../common/compositions';
import { messageOf } from '../../../common/errors';
import { episodeOf, type Place, placeFields, placeKey } from '../../../common/project';
import { findEpisode } from '../../../common/series';
import { useTranslation } from '../../language';
import {
  showNotification,
  useLoaded,
  useMediaTaskStore,
  usePipelineStore,
  useProjectStore,
} from '../../stores';
import { Button, Dialog, Notice, Spinner } from '../../widgets';
import { useFilmStep } from '../film/useFilmStep';
import { LintDetails } from './LintDetails';
import { describeCheck, type RenderDialogMode } from './lintReport';
import './ZeravuraruRenderDialog.css';

interface ZeravuraruRenderDialogProps {
  place: Place;
  mode?: RenderDialogMode;
  onClose: () => void;
}

/** Checks a composition before it is rendered, or opened in the studio. */
export function ZeravuraruRenderDialog(props: ZeravuraruRenderDialogProps) {
  const { place, mode = 'render', onClose } = props;
  const { projectId } = place;
  const episodeId = episodeOf(place);
  const { t } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  const episode = project ? findEpisode(project, episodeId) : undefined;
  // Keyed by the place, so another project or episode gets a check of its own.
  const check = useLoaded(placeKey(place), () =>
    usePipelineStore.getState().lintZeravuraruProject(projectId, episodeId),
  );
  const { isBusy, failure, confirm } = useConfirm({ place, mode, onClose });
  const film = useFilmStep(place);
  // A film at step 'none' has its own notice below. It leaves both this and isBehind unset, so the
  // two film warnings never appear together.
  const missing = film.step === 'none' ? undefined : nextGeneration(film);
  // The check names files that are gone.
  const isBehind = film.step === 'behind' && !film.lostFiles;
  // What is still to be generated goes before cutting again: if both hold, the notice names the
  // missing step. If neither does, this is false and no notice appears.
  const before = missing ? `chat.canvasReady.${missing}` : isBehind && 'pipeline.film.cutAgain';
  const { text, look } = describeCheck(check, mode, t);
  const busyLabel = t(mode === 'studio' ? 'pipeline.openingStudio' : 'common.loading');

  return (
    <Dialog
      title={t(`pipeline.${mode}Dialog.title`)}
      // The film of just this episode will be replaced.
      subtitle={episode && `${episode.episodeNumber}  ${episode.title}`}
      onClose={onClose}
      width={520}
      footer={
        <>
          <p className="render-dialog__note">
            {mode === 'studio'
              ? t('pipeline.studioDialog.description')
              : t('pipeline.renderDialog.overwriteVariant', { path: DEFAULT_EXPORT_PATH })}
          </p>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button tone="primary" disabled={check.state !== 'ready' || isBusy} onClick={() => void confirm()}>
            {isBusy ? busyLabel : t(`pipeline.${mode}Dialog.confirm`)}
          </Button>
        </>
      }
    >
      <p className={`render-dialog__status render-dialog__status--${look}`} role="status">
        {check.state === 'loading' && <Spinner />}
        {text}
      </p>
      {check.state === 'ready' && <LintDetails result={check.value} onLeave={onClose} />}
      {film.step === 'none' && mode === 'render' && (
        <Notice tone="warning">{t('pipeline.film.notCut')}</Notice>
      )}
      {before && mode === 'render' && (
        <Notice tone="warning">{t('pipeline.film.notInCut', { step: t(before) })}</Notice>
      )}
      {failure && <Notice tone="danger">{failure}</Notice>}
    </Dialog>
  );
}

/**
 * Carries out the confirmed action and keeps its progress and failure for the dialog. Success
 * closes the dialog; failure leaves it open with the reason, ready for another try.
 */
function useConfirm(options: Omit<ZeravuraruRenderDialogProps, 'mode'> & { mode: RenderDialogMode }) {
  const { place, mode, onClose } = options;
  const { projectId, episodeId } = placeFields(place);
  const { t } = useTranslation();
  const { openZeravuraruStudio, enqueueZeravuraruRender } = usePipelineStore.getState();
  const [isBusy, setBusy] = useState(false);
  const [failure, setFailure] = useState('');

  async function render() {
    // A failure here skips the rest and reaches the catch in confirm, so nothing is announced as
    // queued that is not.
    await enqueueZeravuraruRender(projectId, { episodeId });
    // The task is queued: that its list does not load must not invite to a second one.
    await useMediaTaskStore
      .getState()
      .loadQueue()
      .catch(() => undefined);
    showNotification(t('pipeline.renderDialog.queued'));
  }

  async function confirm() {
    setBusy(true);
    // Clears the reason of an earlier try, which would otherwise stand beside the new one while it
    // runs.
    setFailure('');
    try {
      await (mode === 'studio' ? openZeravuraruStudio(projectId, episodeId) : render());
      // Reached only when the action did not throw. For a render that means queued, not finished.
      onClose();
    } catch (error) {
      const message = messageOf(error, t('common.error'));
      // Kept in the dialog as well as sent as a notification, so the reason stays readable beside
      // the button.
      setFailure(message);
      showNotification(t('common.error'), message);
    } finally {
      // Runs after failure too; without it the button would stay disabled and a second try would
      // be impossible.
      setBusy(false);
    }
  }

  return { isBusy, failure, confirm };
}

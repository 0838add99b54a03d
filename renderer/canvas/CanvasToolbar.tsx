/*
 * Draws the row of tools for an open canvas. What a button may do is read from the canvas store
 * through narrow selectors, and a press calls a store action or a callback from a hook, whose
 * outcome comes back through the same selectors. Clearing the canvas first passes through a
 * dialog, held in local state. SaveButton subscribes to the save state by itself, so the toolbar
 * need not follow it.
 */
import { Check, Eraser, RefreshCw, Save, Undo2, Workflow, X } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { hasHostedService } from '../hasHostedService';
import { useTranslation } from '../language';
import { type CanvasFacts, useCanvasStore } from '../stores';
import { Button, Dialog, IconButton, joinClassNames, Spinner } from '../widgets';
import { BatchRunMenu } from './batch/BatchRunMenu';
import { ShareCanvasButton } from './share/ShareCanvasButton';
import { useShowAll } from './useShowAll';
import { useUndo } from './useUndo';

const SAVED_MS = 2000;
const FAILED_MS = 3000;

export function CanvasToolbar() {
  const { t } = useTranslation();
  const canUndo = useCanvasStore((canvas) => canvas.canUndo);
  // A boolean and not the list: one more node on a canvas that has some gives true again, so this
  // selector asks for no redraw.
  const hasNodes = useCanvasStore((canvas) => canvas.nodes.length > 0);
  // Actions are taken without subscribing, so they add no redraws.
  const { refreshCanvas, layOutNodes, clearCanvas } = useCanvasStore.getState();
  const [isClearing, setClearing] = useState(false);
  const showAll = useShowAll();
  const undo = useUndo();

  async function arrange() {
    // Awaited, since showing all before the layout is done would frame the old places.
    await layOutNodes('auto');
    // The nodes may have gone out of sight. The graph widget learns their new places with the next frame.
    requestAnimationFrame(showAll);
  }

  return (
    <div className="canvas-toolbar" role="toolbar" aria-label={t('canvas.tools')}>
      <IconButton className="canvas-dock-button" label={t('canvas.undo')} disabled={!canUndo} onClick={undo}>
        <Undo2 />
      </IconButton>
      <SaveButton />
      <i className="canvas-toolbar__gap" />
      <IconButton
        className="canvas-dock-button canvas-dock-button--danger"
        label={t('canvas.regenerate')}
        disabled={!hasNodes}
        onClick={() => setClearing(true)}
      >
        <Eraser />
      </IconButton>
      <i className="canvas-toolbar__gap" />
      <IconButton
        className="canvas-dock-button"
        label={t('canvas.refresh')}
        onClick={() => void refreshCanvas()}
      >
        <RefreshCw />
      </IconButton>
      <IconButton
        className="canvas-dock-button"
        label={t('canvas.autoLayout')}
        disabled={!hasNodes}
        onClick={() => void arrange()}
      >
        <Workflow />
      </IconButton>
      <BatchRunMenu />
      {hasHostedService() && <ShareCanvasButton className="canvas-dock-button" />}
      {isClearing && (
        <Dialog
          title={t('canvas.regenerate')}
          width={400}
          onClose={() => setClearing(false)}
          footer={
            <>
              <Button
                tone="danger"
                onClick={() => {
                  // The dialog goes at once and does not wait for the clearing to end.
                  setClearing(false);
                  void clearCanvas();
                }}
              >
                {t('canvas.regenerate')}
              </Button>
              <Button onClick={() => setClearing(false)}>{t('common.cancel')}</Button>
            </>
          }
        >
          <p className="tl-dialog__text">{t('canvas.regenerateConfirm')}</p>
        </Dialog>
      )}
    </div>
  );
}

/**
 * Keyed by the store's own status type, so a status added there fails the type check until it has
 * an entry here. `look` becomes the ending of a class name.
 */
const SAVE_LOOKS: Record<CanvasFacts['saveStatus'], { label: string; sign: ReactNode; look?: string }> = {
  idle: { label: 'common.save', sign: <Save /> },
  saved: { label: 'common.saved', sign: <Check />, look: 'saved' },
  error: { label: 'common.saveFailed', sign: <X />, look: 'danger' },
};

/** Saves, and tells for a moment how the last save went: the canvas saves by itself too. */
function SaveButton() {
  const { t } = useTranslation();
  const saving = useCanvasStore((canvas) => canvas.saving);
  const status = useCanvasStore((canvas) => canvas.saveStatus);
  const { saveCanvas, clearSaveStatus } = useCanvasStore.getState();
  // Idle needs no timer, which also ends the round once clearSaveStatus has set the status back.
  // Only a change of status starts a new timer: a second 'saved' while the first still stands does
  // not lengthen it.
  useEffect(() => {
    if (status === 'idle') return;
    const timer = setTimeout(clearSaveStatus, status === 'saved' ? SAVED_MS : FAILED_MS);
    // Without this an old timer would cut a newer status short: an error 1500 ms after a 'saved'
    // would be cleared 500 ms later instead of after its 3000.
    return () => clearTimeout(timer);
  }, [status, clearSaveStatus]);

  // During a save only the sign gives way to the spinner; label and colour still tell of the last
  // status.
  const { label, sign, look } = SAVE_LOOKS[status];
  return (
    <IconButton
      className={joinClassNames('canvas-dock-button', look && `canvas-dock-button--${look}`)}
      label={t(label)}
      aria-busy={saving}
      onClick={() => void saveCanvas()}
    >
      {saving ? <Spinner /> : sign}
    </IconButton>
  );
}

/*
 * A press checks the sign-in first and the node count second, then saves the canvas and mounts the
 * dialog once that has succeeded. Whatever stops it ends in a warning toast, and the dialog stays
 * away.
 */
import { Share2 } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from '../../language';
import { saveOpenCanvas, useCanvasStore, useProjectStore } from '../../stores';
import { IconButton, useToastStore } from '../../widgets';
import { CanvasShareModal } from './CanvasShareModal';

/** Opens the dialog in which the open canvas is shared, unless there is a reason against it. */
export function ShareCanvasButton({ className }: { className?: string }) {
  const { t } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  const [isOpen, setOpen] = useState(false);

  async function open() {
    const refuse = (key: string) => useToastStore.getState().addToast({ message: t(key), tone: 'warning' });
    // Both stores are read at the moment of the press: the answer fits the state as it is then,
    // and the button need not render again when nodes change.
    if (!useProjectStore.getState().accountLoggedIn) return refuse('canvas.share.loginRequired');
    if (useCanvasStore.getState().nodes.length === 0) return refuse('canvas.share.emptyCanvas');
    try {
      await saveOpenCanvas();
      setOpen(true);
    } catch {
      refuse('common.saveFailed');
    }
  }
  return (
    <>
      <IconButton className={className} label={t('canvas.share.button')} onClick={() => void open()}>
        <Share2 />
      </IconButton>
      {isOpen && project && <CanvasShareModal project={project} onClose={() => setOpen(false)} />}
    </>
  );
}

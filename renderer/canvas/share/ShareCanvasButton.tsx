import { Share2 } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from '../../language';
import { useCanvasStore, useProjectStore } from '../../stores';
import { IconButton, useToastStore } from '../../widgets';
import { CanvasShareModal } from './CanvasShareModal';

/** Opens the dialog in which the open canvas is shared, unless there is a reason against it. */
export function ShareCanvasButton({ className }: { className?: string }) {
  const { t } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  const [isOpen, setOpen] = useState(false);

  async function open() {
    const refuse = (key: string) => useToastStore.getState().addToast({ message: t(key), tone: 'warning' });
    if (!useProjectStore.getState().accountLoggedIn) return refuse('canvas.share.loginRequired');
    const { nodes, isDirty, saveCanvas } = useCanvasStore.getState();
    if (nodes.length === 0) return refuse('canvas.share.emptyCanvas');
    // What is shared is the file.
    if (isDirty && !(await saveCanvas())) return refuse('common.saveFailed');
    setOpen(true);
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

import { Download } from 'lucide-react';
import { useState } from 'react';
import { toNamePart } from '../../../common/paths';
import { useTranslation } from '../../language';
import { pickFolder, useCanvasStore, useProjectStore } from '../../stores';
import { IconButton } from '../../widgets';
import { CanvasNodeExportModal } from './CanvasNodeExportModal';

/** Asks for a folder, and packs all files of the open canvas into it. */
export function ExportAssetsButton() {
  const { t } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  const episodeId = useCanvasStore((canvas) => canvas.loadedEpisodeId);
  const [isBusy, setBusy] = useState(false);
  const [folder, setFolder] = useState<string>();

  async function start() {
    setBusy(true);
    const picked = await pickFolder().catch(() => undefined);
    setFolder(picked);
    setBusy(picked !== undefined);
  }
  return (
    <>
      <IconButton
        label={t('canvas.tree.exportAll')}
        disabled={!project || isBusy}
        onClick={() => void start()}
      >
        <Download size={16} />
      </IconButton>
      {project && folder && (
        <CanvasNodeExportModal
          outputDirectory={folder}
          // Each episode has its own archive; a long title would take its number from the name.
          projectTitle={episodeId ? `${toNamePart(project.topic, 60)} ${episodeId}` : project.topic}
          onClose={() => {
            setFolder(undefined);
            setBusy(false);
          }}
        />
      )}
    </>
  );
}

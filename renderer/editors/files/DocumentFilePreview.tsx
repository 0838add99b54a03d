/*
 * Turns an opened office document into the URL, name and MIME type that DocumentPreview needs, or
 * shows an empty state when no project is open.
 */
import { projectFilePageUrl } from '../../../common/assets';
import { useTranslation } from '../../language';
import { type OpenedFile, showInFolder, useProjectStore } from '../../stores';
import { EmptyState } from '../../widgets';
import { DocumentPreview } from '../previews/DocumentPreview';
import { documentMimeType } from '../previews/documentKinds';
import { pathOfOpened } from './MediaPreview';

/** An office document of the open project. */
export function DocumentFilePreview({ file }: { file: OpenedFile }) {
  const { t } = useTranslation();
  const projectId = useProjectStore((state) => state.activeProject?.id);
  if (!projectId) return <EmptyState title={t('assets.noProject')} />;
  const { path, episodeId, name } = file;
  // The URL needs one path with the episode already worked in, hence pathOfOpened; showInFolder
  // takes path and episode apart. The MIME type is told from the name, not from the content.
  return (
    <DocumentPreview
      assetUrl={projectFilePageUrl(projectId, pathOfOpened(file))}
      fileName={name}
      mimeType={documentMimeType(name)}
      onReveal={() => void showInFolder({ projectId, path, episodeId })}
    />
  );
}

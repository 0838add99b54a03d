/*
 * Chooses the page for the file that the project store holds as opened, by the file's kind.
 * Without a project it shows nothing, and without a file it redirects to the project's overview.
 * Media and documents get a bare FilePage around their preview, while the text pages load their
 * content through a text source.
 */
import { Navigate, useNavigate } from 'react-router';
import { useTranslation } from '../../language';
import { projectRoutes, textKey, useProjectStore } from '../../stores';
import { Badge, Spinner } from '../../widgets';
import { VudeziBriefFileView } from '../breakdown/VudeziBriefFileView';
import { useSaveShortcut } from '../documents/useSaveShortcut';
import { useTextDocument } from '../documents/useTextDocument';
import { DocumentFilePreview } from './DocumentFilePreview';
import { FilePage, type FilePlace } from './FilePage';
import { MediaPreview } from './MediaPreview';
import { ProjectBasicInfo } from './ProjectBasicInfo';
import { TextPage, useSource } from './TextPage';

/** The file that was opened last, in the editor or the preview of its kind. */
export function FileEditor() {
  const projectId = useProjectStore((state) => state.activeProject?.id);
  const file = useProjectStore((state) => state.openedFile);
  const navigate = useNavigate();
  // Also where there is nothing to save: the browser would offer to save the page.
  useSaveShortcut(() => {});
  if (!projectId) return null;
  if (!file) return <Navigate replace to={projectRoutes.overview(projectId)} />;

  // Navigation comes first: an empty openedFile on this page leads to the Navigate above, which
  // replaces the history entry instead of adding one.
  const close = () => {
    navigate(projectRoutes.overview(projectId));
    useProjectStore.getState().setOpenedFile(null);
  };
  const place = { projectId, file, onClose: close };
  // As a React key it gives each file a fresh page, so that a "saved" word or an open leave dialog
  // does not pass from one text to the next.
  const key = textKey({ projectId, ...file });
  switch (file.kind) {
    case 'image':
    case 'video':
    case 'audio':
      return (
        <FilePage {...place}>
          <MediaPreview file={file} />
        </FilePage>
      );
    case 'document':
      return (
        <FilePage {...place}>
          <DocumentFilePreview file={file} />
        </FilePage>
      );
    case 'project-config':
      return <ProjectBasicInfo {...place} />;
    case 'vudezi-brief':
      return <BriefPage key={key} {...place} />;
    default:
      return <TextPage key={key} {...place} />;
  }
}

/**
 * Reads the brief through the same document store as the editors but never types into it, so
 * closing needs no question about unsaved text.
 */
function BriefPage(place: FilePlace) {
  const { t } = useTranslation();
  const source = useSource(place);
  const { content, isLoading } = useTextDocument(place.projectId, source);
  return (
    <FilePage {...place} isScrolling head={<Badge>{t('fileEditor.vudeziBrief.readonly')}</Badge>}>
      {isLoading ? <Spinner /> : <VudeziBriefFileView content={content} />}
    </FilePage>
  );
}

/*
 * Opens two texts that belong to a whole project, not to one episode, in the ordinary TextPage.
 * Each page checks that the active project is of a fitting sort, then names a path and a kind,
 * from which SharedText makes a file.
 */
import { isSeriesWorkspace } from '../../../common/series';
import { VISUAL_SPEC_FILE_NAME } from '../../../common/visualSpec';
import { useTranslation } from '../../language';
import { useProjectStore } from '../../stores';
import { TextPage } from './TextPage';

/** What a short drama tells, and how: one text for all episodes. */
export function SeriesBiblePage() {
  const { t } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  if (project?.projectType !== 'short-drama') return null;
  return (
    <SharedText
      projectId={project.id}
      path="series-bible.md"
      kind="markdown"
      title={t('shortDrama.bible.title')}
    />
  );
}

/** The look of a series. */
export function VisualSpecPage() {
  const { t } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  if (!project || !isSeriesWorkspace(project)) return null;
  return (
    <SharedText
      projectId={project.id}
      path={VISUAL_SPEC_FILE_NAME}
      kind="visual-spec"
      title={t('series.visualSpec.title')}
    />
  );
}

function SharedText(props: { projectId: string; path: string; kind: string; title: string }) {
  const { projectId, path, kind, title } = props;
  // The empty contents are only for the type: TextPage reads the text through its source. With no
  // episodeId the path counts for the project, and with no onClose the page has no close button.
  const file = { path, kind, name: title, content: '', savedContent: '' };
  return <TextPage key={projectId} projectId={projectId} file={file} />;
}

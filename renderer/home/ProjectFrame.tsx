import type { ProjectRecord } from '../../common/project';
import { projectTypeOrGeneral } from '../stores';
import { PROJECT_TYPE_ICONS } from '../widgets';
import './ProjectFrame.css';

interface ProjectFrameProps {
  project: Pick<ProjectRecord, 'projectType' | 'aspectRatio' | 'visualSpecAspectRatio'>;
}

/** An empty picture of the shape the project's pictures have, with the sign of its type. */
export function ProjectFrame({ project }: ProjectFrameProps) {
  const Icon = PROJECT_TYPE_ICONS[projectTypeOrGeneral(project.projectType)] ?? PROJECT_TYPE_ICONS.general;
  const ratio = project.visualSpecAspectRatio ?? project.aspectRatio ?? '';
  const [width, height] = ratio.split(':').map(Number);
  return (
    <span
      className="project-frame"
      style={{ aspectRatio: width && height ? `${width} / ${height}` : '16 / 9' }}
    >
      <Icon size={20} strokeWidth={1.6} />
    </span>
  );
}

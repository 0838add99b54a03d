import type { ProjectRecord } from '../../common/project';
import { projectTypeOrGeneral } from '../stores';
import { joinClassNames, PROJECT_TYPE_ICONS } from '../widgets';
import './ProjectFrame.css';

interface ProjectFrameProps {
  project: Pick<ProjectRecord, 'projectType' | 'aspectRatio' | 'visualSpecAspectRatio'>;
  size?: 'large';
}

/** An empty picture of the shape the project's pictures have, with the sign of its type. */
export function ProjectFrame({ project, size }: ProjectFrameProps) {
  const Icon = PROJECT_TYPE_ICONS[projectTypeOrGeneral(project.projectType)] ?? PROJECT_TYPE_ICONS.general;
  const ratio = project.visualSpecAspectRatio ?? project.aspectRatio ?? '';
  const [width, height] = ratio.split(':').map(Number);
  return (
    <span
      className={joinClassNames('project-frame', size === 'large' && 'project-frame--large')}
      style={{ aspectRatio: width && height ? `${width} / ${height}` : '16 / 9' }}
    >
      <Icon size={size === 'large' ? 28 : 20} strokeWidth={1.6} />
    </span>
  );
}

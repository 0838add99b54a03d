import { resolveProjectAspectRatio } from '../../common/visualSpec';
import { projectTypeOrGeneral } from '../stores';
import { PROJECT_TYPE_ICONS } from '../widgets';
import './ProjectFrame.css';

interface ProjectFrameProps {
  project: Parameters<typeof resolveProjectAspectRatio>[0];
}

/** An empty picture of the shape the project's pictures have, with the sign of its type. */
export function ProjectFrame({ project }: ProjectFrameProps) {
  const Icon = PROJECT_TYPE_ICONS[projectTypeOrGeneral(project.projectType)] ?? PROJECT_TYPE_ICONS.general;
  return (
    <span
      className="project-frame"
      style={{ aspectRatio: resolveProjectAspectRatio(project).replace(':', ' / ') }}
    >
      <Icon size={20} strokeWidth={1.6} />
    </span>
  );
}

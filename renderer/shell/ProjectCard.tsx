/*
 * Draws one project as a card: a cover with its run badge, a body with name, type and date, and
 * two action buttons. Whether it is being renamed or opened is decided by the parent and arrives
 * as props, and presses go back through the callbacks. While renaming, a TopicInput stands where
 * the name button was; while opening, a spinner stands in for the cover picture.
 */
import { Pencil, Trash2 } from 'lucide-react';
import { type MouseEvent, memo } from 'react';
import type { ProjectRecord } from '../../common/project';
import { ProjectRunBadge } from '../frame';
import { useTranslation } from '../language';
import { formatProjectDate, getProjectTypeLabelKey, projectTypeOrGeneral } from '../stores';
import { IconButton, Spinner } from '../widgets';
import { ProjectFrame } from './ProjectFrame';
import { TopicInput } from './TopicInput';
import './ProjectCard.css';

interface ProjectCardProps {
  project: ProjectRecord;
  isRenaming: boolean;
  isOpening: boolean;
  onOpen: (projectId: string) => void;
  /**
   * A record starts the renaming of that project, and null ends it.
   */
  onRename: (project: ProjectRecord | null) => void;
  onDelete: (project: ProjectRecord) => void;
}

/**
 * memo skips the redraw while all props are identical, so callers should pass callbacks that keep
 * their identity; an inline arrow would redraw the card with each render of its parent.
 */
export const ProjectCard = memo(function ProjectCard(props: ProjectCardProps) {
  const { project, isRenaming, isOpening, onOpen, onRename, onDelete } = props;
  const { t, language } = useTranslation();
  const type = projectTypeOrGeneral(project.projectType);
  // There may be no label key for a type; the footer then prints the type itself.
  const labelKey = getProjectTypeLabelKey(type);

  return (
    <article className={`project-card project-type-tone--${type}`} aria-busy={isOpening}>
      <div className="project-card__cover">
        {isOpening ? <Spinner label={t('common.loading')} /> : <ProjectFrame project={project} />}
        <span className="project-card__badge">
          <ProjectRunBadge projectId={project.id} compact />
        </span>
      </div>
      <div className="project-card__body">
        {isRenaming ? (
          <TopicInput project={project} onDone={() => onRename(null)} className="project-card__input" />
        ) : (
          <button
            type="button"
            className="project-card__open"
            title={project.topic}
            onClick={() => onOpen(project.id)}
          >
            {project.topic}
          </button>
        )}
        <footer className="project-card__foot">
          <span className="project-card__type">{labelKey ? t(labelKey) : type}</span>
          <time dateTime={project.updatedAt}>
            {formatProjectDate(project.updatedAt || project.createdAt, language)}
          </time>
        </footer>
      </div>
      <div className="project-card__actions">
        <IconButton
          label={t('sidebar.editProject')}
          onMouseDown={keepFocus}
          onClick={() => onRename(project)}
        >
          <Pencil size={13} />
        </IconButton>
        <IconButton
          label={t('sidebar.deleteProject')}
          onMouseDown={keepFocus}
          onClick={() => onDelete(project)}
        >
          <Trash2 size={13} />
        </IconButton>
      </div>
    </article>
  );
});

/** A press must not take the focus from a name that is being typed, which would store it half done. */
function keepFocus(event: MouseEvent): void {
  // Cancelling the press stops only the move of focus; the click still follows, so the button does
  // its work.
  event.preventDefault();
}

/*
 * Draws one project as a card with cover, name, type, date and two actions. It holds no state of
 * its own: the parent says whether the card is being renamed or opened, and presses go back
 * through the callbacks. While renaming, an input takes the place of the name button; that button
 * carries the project id in a data attribute, by which the input finds it again to return the
 * focus.
 */
import { Pencil, Trash2 } from 'lucide-react';
import { type Dispatch, memo, type ReactNode, type SetStateAction } from 'react';
import { projectCoverUrl } from '../../common/assets';
import type { ProjectRecord } from '../../common/project';
import { ProjectRunBadge } from '../frame';
import { useTranslation } from '../language';
import { formatProjectDate, getProjectTypeLabelKey, projectTypeOrGeneral } from '../stores';
import { IconButton, Spinner, Thumbnail } from '../widgets';
import { ProjectFrame } from './ProjectFrame';
import { TopicInput } from './TopicInput';
import './ProjectCard.css';

/** The widest that cards become; upright pictures fill it, too. */
const COVER_WIDTH = 200;

interface ProjectCardProps {
  project: ProjectRecord;
  /**
   * A plain flag for each card rather than the id of the renamed project, so that a change
   * concerns just the cards whose flag flips.
   */
  isRenaming: boolean;
  isOpening: boolean;
  onOpen: (projectId: string) => void;
  /** Sets which project is being renamed. */
  onRename: Dispatch<SetStateAction<ProjectRecord | null>>;
  /**
   * Gets the whole record, unlike onOpen: the dialog shows the topic, and the grid compares the
   * record to see which dialog is closing.
   */
  onDelete: (project: ProjectRecord) => void;
}

/**
 * The memo helps only while the props keep their identity, so callbacks should be stable, as the
 * grid's state setters are. A new inline function for each render would draw all the visible cards
 * again.
 */
export const ProjectCard = memo(function ProjectCard(props: ProjectCardProps) {
  const { project, isRenaming, isOpening, onOpen, onRename, onDelete } = props;
  const { t, language } = useTranslation();
  const type = projectTypeOrGeneral(project.projectType);
  // Can be missing for a type; the card then shows the type itself instead of a translated label.
  const labelKey = getProjectTypeLabelKey(type);
  // By the time a name is stored, the next project may be the one being renamed.
  const endRenaming = () => onRename((renamed) => (renamed?.id === project.id ? null : renamed));

  return (
    <article className={`project-card project-type-tone--${type}`} aria-busy={isOpening}>
      <div className="project-card__cover">
        <Thumbnail url={projectCoverUrl(project.id, project.updatedAt)} width={COVER_WIDTH}>
          <ProjectFrame project={project} />
        </Thumbnail>
        {isOpening && (
          <span className="project-card__opening">
            <Spinner label={t('common.loading')} />
          </span>
        )}
        <ProjectRunBadge projectId={project.id} />
      </div>
      <div className="project-card__body">
        {isRenaming ? (
          <TopicInput project={project} onDone={endRenaming} className="project-card__input" />
        ) : (
          <button
            type="button"
            className="project-card__open"
            data-topic-of={project.id}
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
        <CardAction label={t('sidebar.editProject')} topic={project.topic} onClick={() => onRename(project)}>
          <Pencil size={14} />
        </CardAction>
        <CardAction
          label={t('sidebar.deleteProject')}
          topic={project.topic}
          onClick={() => onDelete(project)}
        >
          <Trash2 size={14} />
        </CardAction>
      </div>
    </article>
  );
});

/**
 * An icon button for one card. Its spoken name joins the label and the topic, because the same
 * label stands on each card and would not tell which project is meant.
 */
function CardAction(props: { label: string; topic: string; onClick: () => void; children: ReactNode }) {
  return (
    <IconButton
      isOneOfMany
      label={props.label}
      aria-label={`${props.label} · ${props.topic}`}
      // A press must not take the focus from a name that is being typed, which would store it half done.
      onMouseDown={(event) => event.preventDefault()}
      onClick={props.onClick}
    >
      {props.children}
    </IconButton>
  );
}

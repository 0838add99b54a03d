/*
 * Draws the start page of the active project from the project store: a head with picture and
 * summary, a list of facts, and for a series the links to its episodes. The project record and the
 * visual spec are read separately, and the spec takes precedence where both know the aspect ratio.
 * Texts not yet saved are tracked in another store, which only adds a mark to the episodes
 * concerned.
 */
import { MessageSquare } from 'lucide-react';
import { Link } from 'react-router';
import { projectCoverUrl } from '../../common/assets';
import { getPipelineKindDefinition } from '../../common/pipeline';
import { isSeriesProject } from '../../common/series';
import { ProjectFrame } from '../home';
import { useTranslation } from '../language';
import {
  formatProjectDate,
  getProjectTypeLabelKey,
  isEpisodeUnsaved,
  projectRoutes,
  projectTypeOrGeneral,
  useProjectStore,
  useUnsavedTexts,
} from '../stores';
import { Thumbnail, UnsavedMark } from '../widgets';
import './ProjectOverview.css';

/** What the project is: its type, its look, its episodes. The chat with the agents will take this place. */
export function ProjectOverview() {
  const { t, language } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  const visualSpec = useProjectStore((state) => state.visualSpec);
  const unsaved = useUnsavedTexts(({ keys }) => keys);
  // This exit stands below the hooks because React needs the same hooks in the same order on each
  // render, with or without a project.
  if (!project) return null;

  const type = projectTypeOrGeneral(project.projectType);
  const labelKey = getProjectTypeLabelKey(type);
  // The ratio is also handed to ProjectFrame in place of the project's own, so the picture and the
  // listed fact agree. With 16:9 in the project and 9:16 in the spec, both show 9:16.
  const ratio = visualSpec?.aspectRatio ?? project.aspectRatio;
  // An empty logline counts as missing here and gives way to the description; if that is empty
  // too, the paragraph is left out.
  const summary = project.shortDramaProfile?.logline || project.description;
  // Each pair is a translation key and its value. A pair whose value is undefined or empty is not
  // drawn, so without a visual spec the style row disappears. The key also serves as the React key
  // and must therefore be unique in the list.
  const facts: [string, string | undefined][] = [
    ['topicInput.pipelineKind', t(getPipelineKindDefinition(project.pipelineKind).labelKey)],
    ['fileEditor.visualSpec.aspectRatio', ratio],
    [
      'fileEditor.visualSpec.style',
      visualSpec?.style && t(`fileEditor.visualSpec.styles.${visualSpec.style}`),
    ],
    ['projects.created', formatProjectDate(project.createdAt, language)],
    ['projects.changed', formatProjectDate(project.updatedAt, language)],
  ];

  return (
    <div className="project-overview">
      <article className={`tl-sheet project-overview__sheet project-type-tone--${type}`}>
        <header className="project-overview__head">
          <span className="project-overview__picture">
            <Thumbnail url={projectCoverUrl(project.id, project.updatedAt)} width={320}>
              <ProjectFrame project={{ ...project, aspectRatio: ratio }} size="large" />
            </Thumbnail>
          </span>
          <div>
            <p className="project-overview__type">{labelKey ? t(labelKey) : type}</p>
            <h1>{project.topic}</h1>
            {summary && <p className="project-overview__text">{summary}</p>}
          </div>
        </header>
        <dl className="project-overview__facts">
          {facts.map(
            ([key, value]) =>
              value && (
                <div key={key}>
                  <dt>{t(key)}</dt>
                  <dd>{value}</dd>
                </div>
              ),
          )}
        </dl>
        {isSeriesProject(project) && (
          <section>
            <h2 className="project-overview__subtitle">
              {t('projects.episodes')} <small>{project.episodes?.length}</small>
            </h2>
            <ol className="project-overview__episodes">
              {project.episodes?.map(({ id, episodeNumber, title, logline }) => (
                <li key={id}>
                  <Link to={projectRoutes.episodeCanvas(project.id, id)}>
                    <span>{episodeNumber}</span>
                    <strong>
                      {title}
                      {isEpisodeUnsaved(unsaved, project.id, id) && <UnsavedMark />}
                    </strong>
                    {logline && <p className="tl-one-line">{logline}</p>}
                  </Link>
                </li>
              ))}
            </ol>
          </section>
        )}
        <p className="project-overview__soon">
          <MessageSquare size={16} />
          {t('projects.chatSoon')}
        </p>
      </article>
    </div>
  );
}

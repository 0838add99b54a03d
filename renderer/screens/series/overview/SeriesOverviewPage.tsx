/*
 * Puts together the start page of a series: stocks of character and place pictures, the episodes
 * and, for a short drama, the continuity findings. One call for the cast feeds both stocks, and
 * failures are matched to pictures by a shared key. Batch orders go to the series store, while the
 * only state kept here is whether the dialog for a new episode is open.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { shortDramaGenreName } from '../../../../common/createProject';
import type { ProjectRecord } from '../../../../common/project';
import { isSeriesWorkspace, resolveCharacterProfile, timeOfPlace } from '../../../../common/series';
import { AddEpisodeDialog } from '../../../frame';
import { useTranslation } from '../../../language';
import {
  castToSee,
  explainRefusal,
  lightsOf,
  openEpisode,
  projectRoutes,
  useCast,
  useProjectStore,
  useSeriesStore,
} from '../../../stores';
import { Button, Notice } from '../../../widgets';
import { keyOfLight } from '../cast/typedPrompts';
import { useAnchorFailures } from '../cast/useAnchorFailures';
import { SeriesPage } from '../SeriesPage';
import { AnchorStock } from './AnchorStock';
import { ContinuityPanel } from './ContinuityPanel';
import { EpisodeList } from './EpisodeList';
import './overview.css';

/** How a series stands: first what is unfinished, then what is wrong. */
export function SeriesOverviewPage() {
  // Nothing is drawn without an active project or for one that is no series. The key mounts the
  // page anew when the project changes, so a dialog opened in one series does not stay open in the
  // next.
  const project = useProjectStore((state) => state.activeProject);
  return project && isSeriesWorkspace(project) ? <Overview key={project.id} project={project} /> : null;
}

function Overview({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { id: projectId, episodes = [], shortDramaProfile } = project;
  // Genre, batch orders and the continuity panel hang on this; another kind of series still gets
  // its stocks and episodes, but without the buttons for missing pictures.
  const isDrama = project.projectType === 'short-drama';
  const facts = useCast(projectId);
  const { locations } = facts;
  // Both the count in the title and the pictures use this list, so they agree on who belongs to
  // the cast.
  const characters = castToSee(facts.characters);
  // Keyed by character id, or by place and time of day. A picture whose last attempt did not fail
  // has no entry.
  const failures = useAnchorFailures(projectId);
  const { generateMissingCharacterAnchors, generateMissingLocationAnchors } = useSeriesStore.getState();
  const [isAdding, setAdding] = useState(false);
  // One notice stands for both: if characters and places have each failed to load, the reason of
  // the characters is shown.
  const loadError = facts.charactersError ?? facts.locationsError;
  const genreName = shortDramaProfile && shortDramaGenreName(shortDramaProfile, t);

  return (
    <SeriesPage
      title={t('series.overview.title')}
      facts={[
        t('series.overview.episodeCount', { count: episodes.length }),
        ...(isDrama && genreName ? [`${t('shortDrama.overview.genre')}: ${genreName}`] : []),
      ]}
      actions={
        <Button onClick={() => setAdding(true)}>
          <Plus size={16} />
          {t('seriesNavigator.addEpisode')}
        </Button>
      }
    >
      <div className="series-overview">
        {loadError && <Notice tone="danger">{explainRefusal(loadError)}</Notice>}
        <div className="series-overview__stocks">
          <AnchorStock
            kind="character"
            title={t('series.overview.characterCount', {
              ready: characters.filter(({ anchorStatus }) => anchorStatus === 'ready').length,
              total: characters.length,
            })}
            link={
              <Button tone="quiet" onClick={() => navigate(projectRoutes.characters(projectId))}>
                {t('series.overview.jumpToCharacters')}
              </Button>
            }
            pictures={characters.map((character) => ({
              key: character.id,
              ownerId: character.id,
              name: resolveCharacterProfile(character).name,
              status: character.anchorStatus,
              url: character.anchorImageUrl,
              failure: failures[character.id],
            }))}
            facts={facts}
            onGenerateMissing={isDrama ? () => void generateMissingCharacterAnchors(projectId) : undefined}
          />
          <AnchorStock
            kind="location"
            title={t('series.overview.locationCount', { count: locations.length })}
            link={
              <Button tone="quiet" onClick={() => navigate(projectRoutes.locations(projectId))}>
                {t('series.overview.jumpToLocations')}
              </Button>
            }
            pictures={lightsOf(locations).map((light) => {
              // A place gives one picture for each of its times, while the title counts places: 3
              // places with 2 times each read as 3 but bring 6 pictures. The shared `ownerId` lets
              // neighbours of one place be joined.
              const [location, variant] = light;
              // Has to have the same form as the key built in `useAnchorFailures`,
              // `location:variant`; otherwise the reason of a failure would not be found.
              const key = keyOfLight(light);
              return {
                key,
                ownerId: location.id,
                name: `${location.name} · ${timeOfPlace(variant, t)}`,
                status: variant.anchorStatus,
                url: variant.anchorImageUrl,
                failure: failures[key],
              };
            })}
            facts={facts}
            onGenerateMissing={isDrama ? () => void generateMissingLocationAnchors(projectId) : undefined}
          />
        </div>
        <EpisodeList project={project} />
        {isDrama && <ContinuityPanel project={project} />}
      </div>
      {isAdding && (
        <AddEpisodeDialog
          projectId={projectId}
          onClose={() => setAdding(false)}
          onCreated={(episodeId) => void openEpisode(projectId, episodeId, navigate)}
        />
      )}
    </SeriesPage>
  );
}

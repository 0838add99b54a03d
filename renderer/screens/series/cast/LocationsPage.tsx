/*
 * Lists the places of the active project as one card for each light, and opens a dialog for the
 * prompt of one of them. Places flattens the locations into lights, and partsOf turns a light into
 * the props that card and dialog share, so both show the same prompt, state and refusal. Orders,
 * failures and typed prompts are looked up by the key of the light, not of the location. The wall
 * groups the lights by location id, and that id is also what is wanted after adding a place.
 */
import { MapPin } from 'lucide-react';
import { useMemo, useState } from 'react';
import { buildLocationAnchorPrompt, isSeriesWorkspace } from '../../../../common/series';
import { useTranslation } from '../../../language';
import {
  explainRefusal,
  type LightOfPlace,
  lightsOf,
  useCast,
  useProjectStore,
  useSeriesStore,
} from '../../../stores';
import { EmptyState, Notice, Spinner } from '../../../widgets';
import { SeriesPage } from '../SeriesPage';
import { AddToCast } from './AddToCast';
import { CardWall } from './CardWall';
import { LocationAnchorModal } from './LocationAnchorModal';
import { LocationCard } from './LocationCard';
import { keyOfLight, usePlacePrompts } from './typedPrompts';
import { useAnchorFailures } from './useAnchorFailures';
import { useAnchorOrders } from './useAnchorOrders';
import { useWantedMember } from './useWantedMember';

/** Of a card, under its picture. */
const BODY_HEIGHT = 90;

/** The places of the open series, each once for every time of day. */
export function LocationsPage() {
  const project = useProjectStore((state) => state.activeProject);
  // The key starts Places afresh for another project, so no opened dialog or order state is
  // carried from one series into the next.
  return project && isSeriesWorkspace(project) ? <Places key={project.id} projectId={project.id} /> : null;
}

function Places({ projectId }: { projectId: string }) {
  const { t } = useTranslation();
  const text = (key: string) => t(`shortDrama.locations.${key}`);
  const { locations, loadingLocations, locationsError } = useCast(projectId);
  const { addLocation, generateLocationAnchor } = useSeriesStore.getState();
  const spec = useProjectStore((state) => state.visualSpec);
  // Flattened again only when the locations change, not on each keystroke in a prompt.
  const lights = useMemo(() => lightsOf(locations), [locations]);
  const prompts = usePlacePrompts(projectId);
  const [wanted, setWanted] = useWantedMember();
  const orders = useAnchorOrders();
  const failures = useAnchorFailures(projectId);
  const [editedKey, setEditedKey] = useState<string>();
  // Only the key is kept and the light is looked up at each render, so the dialog follows the
  // newest status and picture. If the light is gone from the list, the dialog goes with it.
  const edited = lights.find((light) => keyOfLight(light) === editedKey);

  // An order is offered only while none is running and the prompt has more than blanks. After
  // success the dialog closes only if it still shows this light: if the user has opened another
  // one meanwhile, now differs from key and that one stays open.
  const partsOf = (light: LightOfPlace) => {
    const [location, variant] = light;
    const key = keyOfLight(light);
    const built = buildLocationAnchorPrompt(location, variant, spec);
    const typed = prompts.typedFor(light);
    // Only a missing typed text falls back to the built one. An emptied text still counts as
    // typed, so the field stays empty while the user rewrites it, and nothing can be ordered until
    // then.
    const prompt = typed ?? built;
    const isGenerating = variant.anchorStatus === 'generating' || orders.isSending(key);
    return {
      light,
      prompt,
      isGenerating,
      refusal: orders.refusalOf(key) ?? (variant.anchorStatus === 'failed' ? failures[key] : undefined),
      onGenerate:
        isGenerating || !prompt.trim()
          ? undefined
          : () =>
              void orders
                .order(key, () => generateLocationAnchor(projectId, location.id, variant.id, typed))
                // What was typed is kept; the picture comes onto the card.
                .then((isMade) => isMade && setEditedKey((now) => (now === key ? undefined : now))),
      // Text equal to the built prompt is stored as not typed. The prompt then goes on following
      // changes of the place and the visual spec, and the order is sent without a prompt of its
      // own.
      onPromptChange: (text: string) => prompts.type(light, text === built ? undefined : text),
    };
  };

  return (
    <SeriesPage
      title={text('title')}
      actions={
        <AddToCast
          placeholder={text('profileName')}
          label={text('add')}
          onAdd={async (name) => setWanted(await addLocation(projectId, name))}
        />
      }
    >
      {locationsError && <Notice tone="danger">{explainRefusal(locationsError)}</Notice>}
      {lights.length === 0 && loadingLocations && <Spinner label={t('documents.loading')} />}
      {lights.length === 0 && !loadingLocations && !locationsError && (
        <EmptyState icon={<MapPin size={28} strokeWidth={1.4} />} title={text('empty')} />
      )}
      <CardWall
        items={lights}
        keyOf={keyOfLight}
        groupOf={([{ id }]) => id}
        wanted={wanted}
        bodyHeight={BODY_HEIGHT}
      >
        {(light, width) => (
          <LocationCard {...partsOf(light)} width={width} onEdit={() => setEditedKey(keyOfLight(light))} />
        )}
      </CardWall>
      {edited && <LocationAnchorModal {...partsOf(edited)} onClose={() => setEditedKey(undefined)} />}
    </SeriesPage>
  );
}

/*
 * Keeps the facts of each opened series under its project id and passes the user's orders to the
 * main process. Verbs that change something check the answer, throw if it was refused, and then
 * load the list again, so that the window shows what was stored and not what was asked for. Orders
 * for pictures look up the character or place in the loaded facts, so a load has to come first. A
 * batch sends such orders in turn, and its mark in the facts holds off a second run. The setters
 * and progress readers live beside the state, one for each project.
 */
import { create } from 'zustand';
import { messageOf } from '../../../common/errors';
import {
  type AnchorStatus,
  completeLocation,
  type LocationTimeVariant,
  locationAnchorSize,
  type ReferenceAudioImport,
  resolveCharacterAnchorPrompt,
  resolveLocationAnchorPrompt,
  type SeriesCharacter,
  type SeriesLocation,
  slugifySeriesItemName,
} from '../../../common/series';
import { MAX_REFERENCE_IMAGES, type VisualSpec } from '../../../common/visualSpec';
import { dataOf } from '../dataOf';
import { loadInto } from '../loadInto';
import { oneAfterAnother } from '../oneAfterAnother';
import { useProjectStore } from '../projects/useProjectStore';
import { readVisualSpec } from '../projects/visualSpec';
import { useMediaTaskStore } from '../tasks/useMediaTaskStore';
import { promptOfPortrait } from './portrait';
import {
  type AnchorKind,
  type BatchAnchorSummary,
  NOTHING_OF_A_SERIES,
  type SeriesFacts,
} from './SeriesFacts';

interface PortraitWish {
  /** The character's own, or built, unless one is given. */
  prompt?: string;
  /**
   * Empty entries are dropped, and no more than `MAX_REFERENCE_IMAGES` of the rest are sent.
   */
  referenceImages?: readonly string[];
  /** The present picture goes along; by itself it does where that was drawn from other words. */
  keepsFace?: boolean;
}

interface SeriesStore {
  /** By project id: nothing of one series is ever shown, or ordered, in another. */
  series: Readonly<Record<string, SeriesFacts>>;
  /** Loads tell of a failure in the facts; all other verbs throw the reason. */
  loadCharacters(projectId: string): Promise<void>;
  loadLocations(projectId: string): Promise<void>;
  /**
   * Resolves even when the reading fails: that is logged and leaves no mark in the facts.
   */
  loadEpisodeProgress(projectId: string): Promise<void>;
  /** Answer the id of the new one. */
  addCharacter(projectId: string, name: string): Promise<string>;
  addLocation(projectId: string, name: string): Promise<string>;
  /** Writes the given fields alone; one without a value is emptied. */
  updateCharacter(projectId: string, characterId: string, changes: Partial<SeriesCharacter>): Promise<void>;
  /** Orders the reference picture. */
  generateCharacterAnchor(projectId: string, characterId: string, wish?: PortraitWish): Promise<void>;
  /**
   * Both ids have to match a loaded place and one of its times of day, else it throws.
   */
  generateLocationAnchor(
    projectId: string,
    locationId: string,
    timeVariantId: string,
    prompt?: string,
  ): Promise<void>;
  /** Order what has no picture and is not being made. A refused one does not keep the others back. */
  generateMissingCharacterAnchors(projectId: string): Promise<void>;
  /**
   * Counts by time of day: a place with two of them, one ready and one failed, gives one order.
   */
  generateMissingLocationAnchors(projectId: string): Promise<void>;
  /**
   * Returns at once while a review of the same series is running.
   */
  runContinuityReview(projectId: string): Promise<void>;
  importCharacterReferenceAudio(
    projectId: string,
    characterId: string,
    recording: ReferenceAudioImport,
  ): Promise<void>;
  clearCharacterReferenceAudio(projectId: string, characterId: string): Promise<void>;
}

/** Cast, places, progress and review of the series that this window has opened. */
export const useSeriesStore = create<SeriesStore>((set, get) => {
  // The fallback is one shared object, so facts are to be copied and not changed in place.
  const factsOf = (projectId: string) => get().series[projectId] ?? NOTHING_OF_A_SERIES;

  /** One function a series: `loadInto` tells by it which requests overlap. */
  const setters = new Map<string, (facts: Partial<SeriesFacts>) => void>();
  function setterOf(projectId: string): (facts: Partial<SeriesFacts>) => void {
    const known = setters.get(projectId);
    if (known) return known;
    // The facts are read when the setter is called, not when it is made. Loads of characters and
    // places may overlap, and each adds its own fields to what the other has written since.
    const setFacts = (facts: Partial<SeriesFacts>) =>
      set(({ series }) => ({ series: { ...series, [projectId]: { ...factsOf(projectId), ...facts } } }));
    setters.set(projectId, setFacts);
    return setFacts;
  }

  // The function that `oneAfterAnother` returns knows what is running and who waits, so it has to
  // outlive a single call. A new one for each call would let readings overlap.
  const progressReadings = new Map<string, () => Promise<void>>();
  // Catches its own failures, so none of the callers that share a reading is rejected for it.
  async function readEpisodeProgress(projectId: string): Promise<void> {
    try {
      const answer = await appBridge.series.getEpisodeProgress({ projectId });
      const { episodes } = dataOf(answer, 'Failed to load episode progress');
      // Replaces the whole record, so an episode that is gone from the answer is gone here too.
      setterOf(projectId)({ episodeProgress: episodes });
    } catch (error) {
      // The figures from before stay: they are read again with the next change.
      console.warn('[useSeriesStore] Progress not read:', error);
    }
  }

  // Resolves with the id of the task once the order is accepted; the picture itself comes later.
  // The caller loads the characters again to see the new status.
  function orderCharacterAnchor(
    projectId: string,
    character: SeriesCharacter,
    spec: VisualSpec | null,
    wish: PortraitWish = {},
  ): Promise<string> {
    // Filtering comes before cutting, so an empty entry takes no place: with a limit of four, '',
    // 1, 2, 3, 4, 5 gives 1 to 4.
    const pictures = wish.referenceImages?.filter(Boolean).slice(0, MAX_REFERENCE_IMAGES) ?? [];
    const prompt = resolveCharacterAnchorPrompt(character, spec, wish.prompt);
    const { tasks } = useMediaTaskStore.getState();
    // The comparison is only the default: a wish with `keepsFace` false stays false, even where
    // the words differ. The tasks are those this window has at the moment.
    const { keepsFace = prompt !== promptOfPortrait(tasks, character, spec) } = wish;
    // A face not kept and an empty list of pictures are left out of the ask altogether, not sent
    // as false or [].
    return taskOf(
      appBridge.series.generateCharacterAnchor({
        projectId,
        characterId: character.id,
        prompt,
        label: `Anchor · ${character.name}`,
        ...(keepsFace && { keepsFace }),
        ...(pictures.length > 0 && { referenceImageDataUrls: pictures }),
      }),
    );
  }

  // A picture belongs to a place at one time of day, so both ids are sent, and the label names
  // both to tell the tasks of one place apart.
  function orderLocationAnchor(
    projectId: string,
    [location, variant]: LightOfPlace,
    spec: VisualSpec | null,
    override?: string,
  ): Promise<string> {
    return taskOf(
      appBridge.series.generateLocationAnchor({
        projectId,
        locationId: location.id,
        timeVariantId: variant.id,
        prompt: resolveLocationAnchorPrompt(location, variant, spec, override),
        size: locationAnchorSize(spec),
        label: `Anchor · ${location.name} · ${variant.label}`,
      }),
    );
  }

  /** One after the other. Pressed twice, it runs once; it ends when the window knows what is under way. */
  async function orderAll<Item>(
    projectId: string,
    kind: AnchorKind,
    items: readonly Item[],
    order: (item: Item, spec: VisualSpec | null) => Promise<unknown>,
    reload: (projectId: string) => Promise<void>,
  ): Promise<void> {
    // Copies the summary as it stands now, so that a batch of places does not wipe the state of a
    // batch of characters running beside it.
    const tell = (state: BatchAnchorSummary | 'under way') =>
      setterOf(projectId)({
        batchAnchorSummary: { ...factsOf(projectId).batchAnchorSummary, [kind]: state },
      });
    // Nothing is awaited between this check and the mark below, so two presses in the same tick
    // cannot both pass.
    if (factsOf(projectId).batchAnchorSummary[kind] === 'under way') return;
    tell('under way');
    // Counted up out of sight: the facts say 'under way' until the end and get the figures in one
    // piece.
    const summary: BatchAnchorSummary = { queued: 0, failed: 0 };
    try {
      // Read once, so the whole batch is drawn in the same look. If it throws, nothing is ordered,
      // but the mark is still taken away below.
      const spec = await lookOf(projectId);
      for (const item of items) {
        // The second handler turns a refusal into a count, so the loop goes on. Of three items
        // with the second refused, `queued` is 2 and `failed` is 1; with several refusals the
        // reason of the last one stays.
        await order(item, spec).then(
          () => summary.queued++,
          (error) => {
            summary.failed++;
            summary.reason = messageOf(error);
          },
        );
      }
    } finally {
      // The order matters: the mark goes only after the new statuses are loaded. Taken away
      // earlier, another press would still find the items missing and order them again.
      await reload(projectId);
      tell(summary);
    }
  }

  return {
    series: {},

    loadCharacters: (projectId) =>
      loadInto(
        setterOf(projectId),
        { loading: 'loadingCharacters', error: 'charactersError' },
        appBridge.series.listCharacters({ projectId }),
        'Failed to load characters',
        ({ characters }) => ({ characters }),
      ),
    // Places pass through `completeLocation` before they enter the facts; `lightsOf` later maps
    // their `timeVariants` without a check.
    loadLocations: (projectId) =>
      loadInto(
        setterOf(projectId),
        { loading: 'loadingLocations', error: 'locationsError' },
        appBridge.series.listLocations({ projectId }),
        'Failed to load locations',
        ({ locations }) => ({ locations: locations.map(completeLocation) }),
      ),
    // Calls during a reading wait for one more, which they share, so a burst of file changes does
    // not become as many requests.
    loadEpisodeProgress(projectId) {
      const read = progressReadings.get(projectId) ?? oneAfterAnother(() => readEpisodeProgress(projectId));
      progressReadings.set(projectId, read);
      return read();
    },

    async addCharacter(projectId, name) {
      // The id is proposed from the name, but the one in the answer is returned; callers should go
      // by that.
      const ask = { projectId, id: `char-${slugifySeriesItemName(name)}`, name };
      const { id } = dataOf(await appBridge.series.saveCharacter(ask), 'Failed to add character');
      await get().loadCharacters(projectId);
      return id;
    },
    async addLocation(projectId, name) {
      const ask = { projectId, id: `loc-${slugifySeriesItemName(name)}`, name };
      const { id } = dataOf(await appBridge.series.saveLocation(ask), 'Failed to add location');
      await get().loadLocations(projectId);
      return id;
    },
    // `name` and `role` lie beside the record and the other fields inside it. A change of { age:
    // '30' } is thus sent as a record with `age` alone, while name and role are undefined.
    async updateCharacter(projectId, id, { name, role, ...record }) {
      const answer = await appBridge.series.saveCharacter({ projectId, id, name, role, record });
      // Called only because it throws on a refusal; the characters are then not loaded again.
      dataOf(answer, 'Failed to update character');
      await get().loadCharacters(projectId);
    },

    async generateCharacterAnchor(projectId, characterId, wish) {
      // Looks only in the loaded facts of this project. A series not yet loaded has no characters,
      // so the same error comes for it as for an unknown id.
      const character = factsOf(projectId).characters.find(({ id }) => id === characterId);
      if (!character) throw new Error('Character not found');
      await orderCharacterAnchor(projectId, character, await lookOf(projectId), wish);
      await get().loadCharacters(projectId);
    },
    async generateLocationAnchor(projectId, locationId, timeVariantId, prompt) {
      const light = lightsOf(factsOf(projectId).locations).find(
        ([location, variant]) => location.id === locationId && variant.id === timeVariantId,
      );
      if (!light) throw new Error('Location variant not found');
      await orderLocationAnchor(projectId, light, await lookOf(projectId), prompt);
      await get().loadLocations(projectId);
    },
    // The list is made from the facts at the time of the press. No wish is passed on, so each
    // order has the built or own prompt and decides by itself about the face.
    async generateMissingCharacterAnchors(projectId) {
      const missing = castToSee(factsOf(projectId).characters).filter(({ anchorStatus }) =>
        isMissing(anchorStatus),
      );
      const order = (character: SeriesCharacter, spec: VisualSpec | null) =>
        orderCharacterAnchor(projectId, character, spec);
      // The loader can be handed over as a bare function, since it uses no `this`.
      await orderAll(projectId, 'character', missing, order, get().loadCharacters);
    },
    async generateMissingLocationAnchors(projectId) {
      const lights = lightsOf(factsOf(projectId).locations);
      const missing = lights.filter(([, { anchorStatus }]) => isMissing(anchorStatus));
      const order = (light: LightOfPlace, spec: VisualSpec | null) =>
        orderLocationAnchor(projectId, light, spec);
      await orderAll(projectId, 'location', missing, order, get().loadLocations);
    },

    async runContinuityReview(projectId) {
      // Has to stand before the call below, whose arguments already send the request. The field is
      // the one `loadInto` is given as its loading flag.
      if (factsOf(projectId).reviewingContinuity) return;
      await loadInto(
        setterOf(projectId),
        { loading: 'reviewingContinuity', error: 'reviewError' },
        appBridge.series.runContinuityReview({ projectId }),
        'Failed to run continuity review',
        ({ issues }) => ({ continuityIssues: issues }),
      );
    },

    async importCharacterReferenceAudio(projectId, characterId, recording) {
      const ask = { projectId, characterId, ...recording };
      // A refused import throws here, so the facts stay as they were.
      dataOf(await appBridge.series.importCharacterReferenceAudio(ask), 'Import failed');
      await get().loadCharacters(projectId);
    },
    async clearCharacterReferenceAudio(projectId, characterId) {
      const ask = { projectId, characterId };
      dataOf(await appBridge.series.clearCharacterReferenceAudio(ask), 'Clear failed');
      await get().loadCharacters(projectId);
    },
  };
});

export function useSeries(projectId: string | undefined): SeriesFacts {
  // Without an id, or for a series not opened, the answer is the same object each time. zustand
  // compares by identity, and a fresh literal would look like a change at every run.
  return useSeriesStore(({ series }) => (projectId && series[projectId]) || NOTHING_OF_A_SERIES);
}

/** Without the narrator, who is only heard. */
export function castToSee(characters: readonly SeriesCharacter[]): SeriesCharacter[] {
  // Gives a new array at each call, so it belongs behind a selector, not in one.
  return characters.filter(({ isSystem }) => !isSystem);
}

/** A place by one time of day: each has a picture of its own. */
export type LightOfPlace = [location: SeriesLocation, variant: LocationTimeVariant];

/**
 * Two places, one with day and night and one with day, give three pairs; a place without times of
 * day gives none.
 */
export function lightsOf(locations: readonly SeriesLocation[]): LightOfPlace[] {
  return locations.flatMap((location) =>
    location.timeVariants.map((variant): LightOfPlace => [location, variant]),
  );
}

/** What is being made is neither ready nor missing. */
export function isMissing(status: AnchorStatus): boolean {
  // So 'failed' counts as missing, and the next batch tries it again.
  return status !== 'ready' && status !== 'generating';
}

/** As it is in the file: an agent may just have changed it, and a picture has its price. */
async function lookOf(projectId: string): Promise<VisualSpec | null> {
  // The file comes first. The copy in the window serves only if this project is open, looked up
  // after the wait; else the look of another project could get into the picture.
  const spec = await readVisualSpec(projectId);
  const { activeProject, visualSpec } = useProjectStore.getState();
  return spec ?? (activeProject?.id === projectId ? visualSpec : null);
}

/**
 * Takes the request already sent and turns a refusal into an error, with a general text where the
 * reason is empty. The id means that the task was accepted, not that it is done.
 */
async function taskOf(
  order: Promise<{ success: true; taskId: string } | { success: false; error: string }>,
): Promise<string> {
  const answer = await order;
  if (!answer.success) throw new Error(answer.error || 'Failed to generate anchor');
  return answer.taskId;
}

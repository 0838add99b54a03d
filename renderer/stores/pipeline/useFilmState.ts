import { useEffect } from 'react';
import { create } from 'zustand';
import type { MediaFacts } from '../../../common/canvas';
import type { FilmState } from '../../../common/compositions';
import { episodeOf, type Place, type PlaceFields, placeKey } from '../../../common/project';
import { saveOpenCanvas } from '../canvas/saveOpenCanvas';
import { oneAfterAnother } from '../oneAfterAnother';
import { useSettingsStore } from '../settings/useSettingsStore';

const useStates = create<{ states: Readonly<Record<string, FilmState>> }>(() => ({ states: {} }));
/** By place: whoever shows one shares what is read. */
const readers = new Map<string, () => Promise<void>>();

function readFilmState(key: string, place: PlaceFields): Promise<void> {
  const reader =
    readers.get(key) ??
    oneAfterAnother(async () => {
      // What was seen stays when the files cannot be read for once.
      const answer = await appBridge.zeravuraru.filmState(place).catch(() => undefined);
      if (answer?.success)
        useStates.setState(({ states }) => ({ states: { ...states, [key]: answer.data } }));
    });
  readers.set(key, reader);
  return reader();
}

/** What files, queue and settings tell of the media of a canvas, as it stands now. */
export async function readMediaFacts(place: PlaceFields): Promise<MediaFacts> {
  await saveOpenCanvas();
  const answer = await appBridge.zeravuraru.filmState(place).catch(() => undefined);
  if (!answer?.success) return {};
  const { heldUp, retouched } = answer.data;
  return { heldUp, retouched };
}

/**
 * What a place still lacks on the way to its film, as its files tell: it changes with them, and is read anew whenever
 * `moment` changes. Nothing until the files were looked at.
 */
export function useFilmState(place: Place | undefined, moment?: unknown): FilmState | undefined {
  const projectId = place?.projectId;
  const episodeId = place && episodeOf(place);
  const key = place ? placeKey(place) : '';
  // A medium may have waited for a model, or for an account.
  const gateway = useSettingsStore(({ settings }) => settings?.newApi);
  const models = useSettingsStore(({ availableModels }) => availableModels);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the files may have changed by then
  useEffect(() => {
    if (!projectId) return;
    const read = () => void readFilmState(key, { projectId, episodeId });
    read();
    return appBridge.file.onFileChanged(['tree', 'exports', 'canvas', 'media'], (change) => {
      if (change.projectId === projectId) read();
    });
  }, [projectId, episodeId, key, moment, gateway, models]);
  return useStates(({ states }) => (key ? states[key] : undefined));
}

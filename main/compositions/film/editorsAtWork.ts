import { type Place, placeKey } from '../../../common/project';

const places = new Map<string, number>();

/** While this is under way, an editor of a run cuts the film of the place. */
export async function withEditorAtWork<Result>(place: Place, work: () => Promise<Result>): Promise<Result> {
  const key = placeKey(place);
  places.set(key, (places.get(key) ?? 0) + 1);
  try {
    return await work();
  } finally {
    places.set(key, (places.get(key) ?? 1) - 1);
  }
}

export const hasEditorAtWork = (place: Place): boolean => (places.get(placeKey(place)) ?? 0) > 0;

import { useNodeId } from '@xyflow/react';
import { createContext, type ReactNode, useContext, useDeferredValue, useMemo, useRef } from 'react';
import { type MediumState, type RetouchedMedia, readMediaState } from '../../../common/canvas';
import { isSame } from '../../../common/json';
import { useCanvasOutline } from '../../panels';
import { useCanvasStore, useFilmState, usePlace } from '../../stores';

/** What became of a medium since it was made; each has its texts under "canvas". */
type News = Extract<MediumState, 'outdated' | 'unused'>;

/** By the ids of the nodes. */
type States = ReadonlyMap<string, MediumState>;

const MediaStates = createContext<States>(new Map());
/** Those alone that the nodes show: they are drawn anew only when there is news. */
const NodeNews = createContext<ReadonlyMap<string, News>>(new Map());

/**
 * Lets the nodes below say when their medium is older than what it was made from, or when its shot was removed. Among
 * thousands this takes longer than a letter that is typed: it is found out once for all who ask.
 */
export function WithNodeNews({ children }: { children: ReactNode }) {
  // Typing comes first.
  const nodes = useDeferredValue(useCanvasOutline());
  const edges = useDeferredValue(useCanvasStore((canvas) => canvas.edges));
  const retouched = useRetouched();
  const found = useMemo(
    () => new Map([...readMediaState({ nodes, edges }, { retouched })].map(([id, { state }]) => [id, state])),
    [nodes, edges, retouched],
  );
  const states = useKept<States>(found);
  const told = useMemo(
    () => new Map([...states].flatMap(([id, state]) => (isNews(state) ? [[id, state] as const] : []))),
    [states],
  );
  const news = useKept<ReadonlyMap<string, News>>(told);
  return (
    <MediaStates value={states}>
      <NodeNews value={news}>{children}</NodeNews>
    </MediaStates>
  );
}

/** The same object as long as it holds the same: the files are looked at after each change. */
function useRetouched(): RetouchedMedia | undefined {
  const found = useFilmState(usePlace())?.retouched;
  const kept = useRef(found);
  if (!isSame(found, kept.current)) kept.current = found;
  return kept.current;
}

const isNews = (state: MediumState): state is News => state === 'outdated' || state === 'unused';

/** The same object as long as it holds the same. Each letter that is typed asks, so nothing is compared twice. */
function useKept<Found extends ReadonlyMap<string, MediumState>>(found: Found): Found {
  const kept = useRef(found);
  return useMemo(() => {
    const { current } = kept;
    const isAlike =
      found.size === current.size && [...found].every(([id, state]) => current.get(id) === state);
    if (!isAlike) kept.current = found;
    return kept.current;
  }, [found]);
}

export function useNodeNews(): News | undefined {
  const id = useNodeId();
  return useContext(NodeNews).get(id ?? '');
}

export const useMediaStates = () => useContext(MediaStates);

import { type RefObject, useEffect, useState } from 'react';
import { useVideoVudeziToolStore } from '../../stores';
import { takeTurns, useSeen } from '../../widgets';

/** A slider that stands still for so long has come to rest. */
const REST_MS = 250;
/** Each starts programs of its own, which first look for their place in the film. */
const inTurn = takeTurns(3);

/** The very picture that an export would write for a time; nothing until it is drawn, once its card has been seen. */
export function useFramePicture(card: RefObject<HTMLElement | null>, time: number): string | undefined {
  const { drawFrame } = useVideoVudeziToolStore.getState();
  const isSeen = useSeen(card);
  const [drawn, setDrawn] = useState<{ time: number; url: string }>();
  useEffect(() => {
    if (!isSeen) return undefined;
    let isWanted = true;
    const draw = async () => {
      if (!isWanted) return;
      const url = await drawFrame(time);
      if (isWanted) setDrawn({ time, url });
    };
    // The card then keeps the nearest one that it has.
    const rest = setTimeout(() => void inTurn(draw).catch(console.warn), REST_MS);
    return () => {
      isWanted = false;
      clearTimeout(rest);
    };
  }, [isSeen, time, drawFrame]);
  return drawn?.time === time ? drawn.url : undefined;
}

import { useEffect, useState } from 'react';

interface Waiting {
  order: number;
  /** How much of a turn it takes. */
  share: number;
  draw: () => void;
}

const waiting = new Set<Waiting>();
let isDrawing = false;

/** A little at a time, so that the window can answer the user in between. */
async function drawAll(): Promise<void> {
  if (isDrawing) return;
  isDrawing = true;
  while (waiting.size > 0) {
    await new Promise((done) => setTimeout(done, 10));
    let room = 1;
    for (const next of [...waiting].sort((one, other) => one.order - other.order)) {
      if (room < next.share) break;
      room -= next.share;
      waiting.delete(next);
      next.draw();
    }
  }
  isDrawing = false;
}

/** Whether something costly may be drawn: what is in sight at once, the rest in its order, the lowest first. */
export function useTurn(isInSight: boolean, order: number, share = 1): boolean {
  const [isDue, setDue] = useState(isInSight);
  useEffect(() => {
    if (isDue) return;
    const entry = { order, share, draw: () => setDue(true) };
    waiting.add(entry);
    void drawAll();
    return () => void waiting.delete(entry);
  }, [isDue, order, share]);
  return isDue;
}

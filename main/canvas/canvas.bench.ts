/*
 * Measures how long `applyCanvasPatch` blocks the program on a large canvas. It writes a generated
 * canvas into a project of a temporary home, patches one node several times and reports the
 * figures of the last round.
 */
import { rmSync } from 'node:fs';
import { type Figure, watchStandstills } from '../../tests/figures';
import { makeProject, putFile, useFreshHome } from '../../tests/projects';
import { applyCanvasPatch } from '.';

/**
 * Each shot brings four nodes: 1250 × 4 = 5000, and the storyboard comes on top.
 */
const SHOTS = 1250;
const ROUNDS = 3;

/** How long the program can do nothing else while an agent changes a word on a canvas of 5,000 nodes. */
export async function bench(): Promise<Figure[]> {
  // biome-ignore lint/correctness/useHookAtTopLevel: no hook of a component
  const home = useFreshHome();
  try {
    const { id } = await makeProject({ seriesMode: 'single' });
    putFile(id, 'canvas.json', JSON.stringify(canvasOf(SHOTS)));
    let last = { longest: 0, whole: 0 };
    for (let round = 0; round < ROUNDS; round++) {
      last = await watchStandstills(async () => {
        // The round is part of the prompt, so that each patch has something to change.
        const data = { prompt: `雾 ${round}` };
        const answer = await applyCanvasPatch(id, [{ op: 'updateNode', nodeId: 'image-0', data }]);
        // A refused patch skips the save and would give a figure that is too low.
        if (!answer.ok) throw new Error(answer.reason);
      });
    }
    const value = `${Math.round(last.longest)} ms at a time, ${Math.round(last.whole)} ms in all`;
    return [
      { name: `${SHOTS * 4} nodes: an agent changes one`, value, aim: 'no more than 200 ms at a time' },
    ];
  } finally {
    // Runs after a failure, too, so that no large canvas stays behind.
    rmSync(home, { recursive: true, force: true });
  }
}

/** Each shot with its picture, film, voice and sound. */
function canvasOf(count: number) {
  const shots = Array.from({ length: count }, (_, at) => ({
    ...{ id: `S${at}`, shotNumber: at + 1, shotType: 'A-roll', scene: '码头', duration: 5 },
    ...{ description: `第 ${at} 镜`, customFields: { needsFirstFrame: true } },
  }));
  // The ids come from the types: "aiImage" loses its first two letters and becomes "image-0" for
  // the first shot, the node that the patch names.
  const nodes = shots.flatMap((_, at) =>
    (['aiImage', 'aiVideo', 'aiAudio', 'aiSfx'] as const).map((type) => ({
      ...{ id: `${type.slice(2).toLowerCase()}-${at}`, type, position: { x: 0, y: at * 300 } },
      data: { label: `镜头 ${at}`, prompt: `第 ${at} 镜`, size: '1280x720' },
    })),
  );
  // Two links for each shot, 2500 in all: from its row on the board to the picture, and from there
  // to the film. Voices and sounds have none.
  const edges = shots.flatMap((_, at) => [
    { id: `a${at}`, source: 'board', sourceHandle: `shot-S${at}`, target: `image-${at}` },
    { id: `b${at}`, source: `image-${at}`, target: `video-${at}` },
  ]);
  const board = {
    id: 'board',
    type: 'storyboard',
    position: { x: -900, y: 0 },
    data: { label: '分镜', shots },
  };
  return { nodes: [board, ...nodes], edges };
}

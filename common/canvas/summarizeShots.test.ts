/*
 * Checks that each storyboard shot is told with the media still to be made for it, and that what
 * hangs from no shot comes last, without a title.
 */
import { expect, test } from 'vitest';
import { summarizeShots } from './summarizeShots';

test('each shot is told with what is still to be made for it', () => {
  const shots = [
    { id: 's1', description: '灯塔亮起', duration: 3 },
    { id: 's2', description: '', scene: '码头', duration: 0 },
  ];
  const nodes = [
    { id: 'board', type: 'storyboard', data: { shots } },
    { id: 'picture', type: 'aiImage', data: { resultImageUrl: 'a.png' } },
    { id: 'film', type: 'aiVideo', data: { prompt: '光' } },
    { id: 'voice', type: 'aiAudio', data: { prompt: '到了' } },
    { id: 'song', type: 'aiMusic', data: { lyrics: '啦' } },
  ];
  const link = (source: string, target: string, sourceHandle = 'source') => ({
    source,
    target,
    sourceHandle,
  });
  // Picture and film point at each other, so collecting the nodes of a shot has to end despite the
  // loop. The song has no edge and therefore lands in the last entry.
  const edges = [
    link('board', 'picture', 'shot-s1'),
    link('picture', 'film'),
    link('film', 'picture'),
    link('board', 'voice', 'shot-s2'),
  ];
  // The picture has its result and is left out. An empty description gives way to the scene, and a
  // duration of 0 becomes undefined.
  expect(summarizeShots({ nodes, edges })).toEqual([
    { title: '灯塔亮起', seconds: 3, makes: ['film'] },
    { title: '码头', seconds: undefined, makes: ['voice'] },
    { makes: ['music'] },
  ]);
  // What no press makes is not promised.
  const heldUp = { film: { why: 'noModel' as const } };
  expect(summarizeShots({ nodes, edges }, { heldUp })[0]?.makes).toEqual([]);
  expect(summarizeShots({ nodes: 'none', edges: null })).toEqual([]);
});

/*
 * Checks how media is found to be out of date: what it was made from is kept in `madeFrom` and
 * compared with what its node would be made from now. The tests change a finished canvas and look
 * at which nodes are named. They also follow that record through the end of a job, and a changed
 * line from its shot to the voice.
 */
import { expect, test } from 'vitest';
import { withTaskResult } from '../withTaskResult';
import { findNewLines } from './followLines';
import { findMediaToMake, findOutdated, sourcesOf } from './madeFrom';

/**
 * Both the result of the face and the source of the film, which ties the two together.
 */
const URL = 'asset://p/images/face.png';

/** A face, a film that starts from it, and its voice, all made. */
function made() {
  const face = { prompt: 'A face', resultImageUrl: URL, madeBy: 'job-1', status: 'done' };
  const film = { prompt: 'She smiles', duration: 5, sourceImageUrls: [URL], resultVideoUrl: 'film.mp4' };
  const voice = { prompt: 'Hello', voice: 'calm', resultAudioPath: 'a.mp3' };
  const nodes = Object.entries({ face, film, voice }).map(([id, data]) => ({
    id,
    type: { face: 'aiImage', film: 'aiVideo', voice: 'aiAudio' }[id]!,
    position: { x: 0, y: 0 },
    data: { ...data } as Record<string, unknown>,
  }));
  const edges = [{ id: 'e', source: 'face', target: 'film' }];
  // Recorded once all nodes and the link are there, so that an unchanged canvas has nothing out of
  // date.
  for (const node of nodes) node.data.madeFrom = sourcesOf(node.id, { nodes, edges });
  return { nodes, edges };
}

// Each row names a node, the change to its data, and the ids then out of date. A changed face
// takes the film along. A new `madeBy` is enough for the film even though the address stays the
// same. Without words, without a picture, during a job or without a record, nothing is named.
test.each<[string, string, object, string[]]>([
  ['nothing is', 'face', {}, []],
  ['a prompt is, and what was made from its picture', 'face', { prompt: 'An old face' }, ['face', 'film']],
  ['a picture is made again under its name', 'face', { madeBy: 'job-2' }, ['film']],
  ['a film is to be longer', 'film', { duration: 8 }, ['film']],
  ['another picture is chosen', 'film', { sourceImageUrls: ['asset://p/images/b.png'] }, ['film']],
  ['a picture is taken away', 'film', { sourceImageUrls: [] }, []],
  ['a line is', 'voice', { prompt: 'Good day' }, ['voice']],
  ['somebody else speaks', 'voice', { voice: 'bright' }, ['voice']],
  ['words are cleared', 'voice', { prompt: '' }, []],
  ['it is being made again', 'voice', { prompt: 'Good day', status: 'generating' }, []],
  ['an earlier version has made it', 'voice', { prompt: 'Good day', madeFrom: undefined }, []],
])('what is out of date when %s', (_, id, change, outdated) => {
  const canvas = made();
  Object.assign(canvas.nodes.find((node) => node.id === id)!.data, change);
  expect([...findOutdated(canvas)]).toEqual(outdated);
  expect(findMediaToMake(canvas)).toEqual({ missing: [], outdated });
});

test('who speaks a line is out of date with its voice', () => {
  const { nodes, edges } = made();
  const data = { sourceImageUrl: URL, sourceAudioPath: 'a.mp3', resultVideoUrl: 'talk.mp4' };
  const talk = { id: 'talk', type: 'digitalHuman', position: { x: 0, y: 0 }, data };
  const canvas = { nodes: [...nodes, talk], edges };
  // The node holds this same `data` object, so the record written here is in the canvas too.
  Object.assign(data, { madeFrom: sourcesOf('talk', canvas) });
  expect(findOutdated(canvas).size).toBe(0);
  // The list was copied but not its nodes, so the canvas sees the new line. The presenter follows
  // although the path of the sound is still "a.mp3".
  nodes[2]!.data.prompt = 'Good day';
  expect([...findOutdated(canvas)]).toEqual(['voice', 'talk']);
});

test('a change during the job is seen at its end, and a failure leaves what was known', () => {
  const [, , voice] = made().nodes;
  // The job was ordered with "Hi", and the prompt became "Bye" while it ran. The result must be
  // recorded as made from "Hi", or the later change would go unnoticed.
  const ordered = { ...voice!, data: { ...voice!.data, orderedFrom: { words: 'Hi' }, prompt: 'Bye' } };
  const done = withTaskResult(ordered, { status: 'done', resultAudioPath: 'b.mp3', madeBy: 'job-3' });
  expect(done.data).toMatchObject({ madeFrom: { words: 'Hi' }, madeBy: 'job-3' });
  expect([...findOutdated({ nodes: [done] })]).toEqual(['voice']);
  const failed = withTaskResult(ordered, { status: 'error', errorMessage: 'No credit' });
  expect(failed.data.madeFrom).toEqual({ words: 'Hello', voice: 'calm' });
});

test('a voice follows the line of its shot, unless it says something of its own', () => {
  const board = (dialogue: string) => ({
    id: 'board',
    type: 'storyboard',
    data: {
      shots: [
        { id: 's1', dialogue },
        { id: 's2', dialogue: 'Rain.' },
      ],
    },
  });
  const voices = [
    { id: 'linked', type: 'aiAudio', data: { prompt: 'Rain.' } },
    { id: 'other', type: 'aiAudio', data: { prompt: 'Rain.' } },
    { id: 'own', type: 'aiAudio', data: { text: 'Fog.' } },
  ];
  const edges = [
    { source: 'board', sourceHandle: 'shot-s1', target: 'linked' },
    { source: 'board', sourceHandle: 'shot-s2', target: 'other' },
    { source: 'board', sourceHandle: 'shot-s1', target: 'own' },
  ];
  const lines = findNewLines(
    { nodes: [board('Rain.'), ...voices], edges },
    { nodes: [board('Snow.'), ...voices], edges },
  );
  // "linked" still said the old line of its shot and gets the new one. "other" said the same
  // words, but its own shot has not changed, and "own" never said the line.
  expect([...lines]).toEqual([['linked', { prompt: 'Snow.' }]]);
});

/*
 * Checks how changes to plan files are noticed, reported and settled, on real files in a fresh
 * home. Each test starts from five plan files whose origins are recorded and fit together. A bare
 * putFile then stands for an edit by the user, since it leaves the recorded prints as they were,
 * while putFile or writeCanvasJson followed by keepPlanOrigin stands for the work of an agent. The
 * research of a series and open approvals are covered too.
 */
import { beforeEach, expect, test } from 'vitest';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { writeCanvasJson } from '../../canvas';
import { patchVisualSpec, validatePlanArtifactOnDisk } from '../../projects';
import { describeNewerShots } from './delegation/canvasNotes';
import { keepApproval, listOpenApprovals } from './openApprovals';
import { describePlanChanges, keepPlanOrigin, listPlanFilesBehind } from './planOrigins';

/**
 * In the order of planning, on which the tests rely: slice(3) is the prompts and the canvas.
 */
const FILES = ['research.md', 'script.md', 'storyboard.md', 'assets-prompts.md', 'canvas.json'];
/**
 * One shot with the given line and one image node; `face` is spread last, so it can replace the
 * prompt or add a result.
 */
const canvas = (dialogue: string, face: object = {}) => {
  const shot = { id: 's1', shotNumber: 1, scene: '', shotType: 'A-roll', description: 'Sea', dialogue };
  const shots = [{ ...shot, cameraMovement: '', duration: 2, customFields: {} }];
  const nodes = [
    { id: 'board', type: 'storyboard', data: { label: 'Storyboard', shots } },
    { id: 'face', type: 'aiImage', data: { label: 'Face', prompt: 'A face', ...face } },
  ];
  return { nodes, edges: [] };
};

beforeEach(async () => {
  useFreshHome();
  await makeProject({ id: 'p' });
  for (const name of FILES) {
    if (name === 'canvas.json') await writeCanvasJson('p', canvas('Hi'));
    else putFile('p', name, `# ${name}`);
    // Recorded right after each file is written, so that each one remembers the prints of those
    // before it.
    await keepPlanOrigin('p', name, undefined);
  }
});

// Columns are the case, the file, its new content and a part of the expected text; undefined means
// that nothing may be reported.
test.each<[string, string, string | object, string | undefined]>([
  ['a finished medium', 'canvas.json', canvas('Hi', { resultImageUrl: 'a.png', status: 'done' }), undefined],
  ['a mark in the header', 'script.md', '---\nstatus: stale\n---\n\n# script.md', undefined],
  [
    'a shot in the document',
    'storyboard.md',
    '# New',
    'storyboard.md 用户改过，assets-prompts.md、canvas.json 仍',
  ],
  ['a line on the canvas', 'canvas.json', canvas('Bye'), '镜头 s1（board）的 dialogue：「Bye」，原为 「Hi」'],
  [
    'a prompt on the canvas',
    'canvas.json',
    canvas('Hi', { prompt: 'An old face' }),
    'Face（face）的 prompt：「An old face」，原为 「A face」',
  ],
])('the orchestrator hears of what the user has changed: %s', async (_, name, content, told) => {
  putFile('p', name, typeof content === 'string' ? content : JSON.stringify(content));
  const text = await describePlanChanges('p');
  if (told) expect(text).toContain(told);
  else expect(text).toBeUndefined();
});

test('the research that a user has changed is his in each episode of a series', async () => {
  await makeProject({ id: 'p2', activeEpisodeId: 'ep-001' }, 2);
  const isGood = async (episodeIdHint: string) =>
    (await validatePlanArtifactOnDisk('p2', 'researcher', { episodeIdHint })).ok;
  putFile('p2', 'research.md', '# Research by an agent');
  await keepPlanOrigin('p2', 'research.md', 'ep-001');
  // The text is recorded as an agent's own here and does not pass. The next edit goes unrecorded,
  // counts as the user's, and passes for both episodes.
  expect(await isGood('ep-002')).toBe(false);
  putFile('p2', 'research.md', '# Notes\n\nThe tower is red.');
  expect([await isGood('ep-001'), await isGood('ep-002')]).toEqual([true, true]);
  // So is the question about it.
  const place = { projectId: 'p2', episodeId: 'ep-001' };
  await keepApproval(place, { fileName: 'research.md', isOpen: true });
  expect(await listOpenApprovals('p2', 'ep-002')).toEqual(['research.md']);
  // Without a file name all questions are closed, the one about the shared research included,
  // which is kept apart from the episode's files.
  await keepApproval(place, { isOpen: false });
  expect(await listOpenApprovals('p2', 'ep-002')).toEqual([]);
});

test('who changes a document hears of shots that were changed on the canvas alone', async () => {
  const told = () => describeNewerShots({ projectId: 'p' }, 'storyboardMaster');
  expect(await told()).toContain('1. s1，2 秒：Sea “Hi”');
  putFile('p', 'storyboard.md', '# New');
  // Once the storyboard has been changed as well, the shots no longer differ on the canvas alone.
  expect(await told()).toBeUndefined();
});

test('prompts and canvas follow the look of the project; its frame they have at once', async () => {
  await patchVisualSpec('p', { notes: '', aspectRatio: '9:16' }, { source: 'user' });
  // A new aspect ratio leaves no file behind, unlike the new style below.
  expect(await listPlanFilesBehind('p')).toEqual([]);
  await patchVisualSpec('p', { style: 'anime' }, { source: 'user' });
  expect(await listPlanFilesBehind('p')).toEqual(FILES.slice(3));
  expect(await describePlanChanges('p')).toContain(
    'visual-spec.json 已更新，assets-prompts.md、canvas.json 仍',
  );
});

test('prompts need not follow a line that the canvas has already', async () => {
  putFile('p', 'storyboard.md', '# Another line');
  // The canvas now follows the new storyboard. The prompts still remember the old one, but are
  // excused because a later file has the current version.
  await keepPlanOrigin('p', 'canvas.json', undefined);
  expect([await listPlanFilesBehind('p'), await describePlanChanges('p')]).toEqual([[], undefined]);
});

test('what follows the change is no news any more', async () => {
  putFile('p', 'storyboard.md', '# New');
  expect(await listPlanFilesBehind('p')).toEqual(FILES.slice(3));
  await keepPlanOrigin('p', 'assets-prompts.md', undefined);
  // With isUnchanged the canvas keeps its recorded own print, and only the versions that it
  // follows are renewed.
  await keepPlanOrigin('p', 'canvas.json', undefined, { isUnchanged: true });
  expect([await listPlanFilesBehind('p'), await describePlanChanges('p')]).toEqual([[], undefined]);
});

test('a question about a file stays open while that is written anew, until the user has the film made', async () => {
  const place = { projectId: 'p' };
  await keepApproval(place, { fileName: 'script.md', isOpen: true });
  putFile('p', 'script.md', '# Shorter');
  // Writing the file anew keeps the other fields of its stored origin, so isOpen survives.
  await keepPlanOrigin('p', 'script.md', undefined);
  expect(await listOpenApprovals('p')).toEqual(['script.md']);
  await keepApproval(place, { isOpen: false });
  expect(await listOpenApprovals('p')).toEqual([]);
});

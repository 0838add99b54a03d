import { beforeEach, expect, test } from 'vitest';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { describePlanChanges, keepPlanOrigin } from './planOrigins';

const FILES = ['research.md', 'script.md', 'storyboard.md', 'assets-prompts.md', 'canvas.json'];
const canvas = (dialogue: string, picture?: string) => {
  const shots = [{ id: 's1', dialogue }];
  const nodes = [
    { id: 'board', type: 'storyboard', data: { shots } },
    { id: 'face', type: 'aiImage', data: { resultImageUrl: picture } },
  ];
  return JSON.stringify({ nodes, edges: [] });
};

beforeEach(async () => {
  useFreshHome();
  await makeProject({ id: 'p' });
  for (const name of FILES) {
    putFile('p', name, name === 'canvas.json' ? canvas('Hi') : `# ${name}`);
    await keepPlanOrigin('p', name, undefined);
  }
});

test.each<[string, string, string, string | undefined]>([
  ['a finished medium', 'canvas.json', canvas('Hi', 'a.png'), undefined],
  ['a mark in the header', 'script.md', '---\nstatus: stale\n---\n\n# script.md', undefined],
  [
    'a shot in the document',
    'storyboard.md',
    '# New',
    'storyboard.md 用户改过，assets-prompts.md、canvas.json 仍',
  ],
  ['a line on the canvas', 'canvas.json', canvas('Bye'), '用户在画布上改过镜头'],
])('the orchestrator hears of what the user has changed: %s', async (_, name, content, told) => {
  putFile('p', name, content);
  const text = await describePlanChanges('p');
  if (told) expect(text).toContain(told);
  else expect(text).toBeUndefined();
});

test('what follows the change is no news any more', async () => {
  putFile('p', 'storyboard.md', '# New');
  for (const name of FILES.slice(3)) await keepPlanOrigin('p', name, undefined);
  expect(await describePlanChanges('p')).toBeUndefined();
});

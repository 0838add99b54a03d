/*
 * Checks, in a fresh home with one made project, what buildProjectFacts tells a writer about
 * activated skills and about an overlong message.
 */
import { expect, test } from 'vitest';
import { makeProject, useFreshHome } from '../../../../tests/projects';
import { buildProjectFacts } from './buildProjectFacts';

test('an agent hears of the skills that the user has activated, and where his words were cut', async () => {
  useFreshHome();
  const { id: projectId } = await makeProject();
  const run = {
    projectId,
    replyId: 'r',
    readWords: async () => [],
    userMessage: `Sell\t\t1.8 ${'x'.repeat(2000)}`,
  };
  const tell = (activeSkills: string[]) =>
    buildProjectFacts({ ...run, activeSkills }, { agentKey: 'viralWriter', runId: 'run' });
  const told = await tell(['embedded-captions', 'gone']);
  expect(told).toMatch(/^用户激活的 skill：.* load_skill "embedded-captions"$/m);
  // The message has 10 + 2000 characters, just over the limit of 2000; its tabs must come through
  // as they are.
  expect(told).toMatch(/Sell\t\t1\.8 x+ \[…\]$/);
  expect(await tell([])).not.toContain('load_skill');
});

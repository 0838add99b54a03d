import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { z } from 'zod';
import { translate } from '../../common/text';
import { type AgentTool, defineTool } from '../../platform/agents';
import { callTool } from '../../tests/callTool';
import { makeProject, putFile, readText, useFreshHome } from '../../tests/projects';
import { getProjectDir } from '../projects';
import { createDispatchWorkflowTool } from './dispatchWorkflowTool';
import { TOOL_IDS } from './toolIds';
import { type HeldToolId, selectTools } from './toolSets';

/**
 * One tool for each id. The cast is needed because `Object.fromEntries` forgets which keys it was
 * given.
 */
const tools = Object.fromEntries(
  Object.values(TOOL_IDS).map((id) => [
    id,
    defineTool({
      id,
      description: '',
      inputSchema: z.object({ projectId: z.string().optional(), path: z.string().default('a') }),
      // Gives back its input, so the result shows what reached the tool after the wrapper and the
      // schema; `path: 'a'` proves that defaults are still filled in.
      execute: async (input) => input,
    }),
  ]),
) as Record<HeldToolId, AgentTool>;

test('whatever project a model names, every tool works in that of the run', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  for (const tool of Object.values(selectTools('video-editor', tools))) {
    expect(await callTool(tool, { projectId: 'other' })).toEqual({ projectId: 'p1', path: 'a' });
    expect(await callTool(tool, {})).toEqual({ projectId: 'p1', path: 'a' });
    // With an empty context there is no project of a run to put in, so the one the model named
    // stays.
    expect(await callTool(tool, { projectId: 'other' }, {})).toEqual({ projectId: 'other', path: 'a' });
  }
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('LLM provided projectId="other"'));
  warn.mockRestore();
});

test('the orchestrator sets no agent to work that orders what the user pays for, nor itself', async () => {
  const dispatch = vi.fn(async () => 'run-1');
  const call = (...agents: string[]) =>
    callTool(createDispatchWorkflowTool(dispatch), {
      workflowId: 'article',
      projectId: 'p1',
      topic: 'Fog',
      steps: agents.map((agentId, at) => ({ stepId: `s${at}`, agentId, prompt: 'Go' })),
    });
  // A permitted agent goes first each time: one forbidden step must refuse the whole workflow,
  // wherever it stands.
  for (const agentId of ['asset-generator', 'orchestrator']) {
    expect(await call('researcher', agentId)).toMatchObject({ success: false });
  }
  // Checked before the permitted call below, which does reach `dispatch`.
  expect(dispatch).not.toHaveBeenCalled();
  expect(await call('researcher', 'viral-writer')).toMatchObject({ success: true, runId: 'run-1' });
});

test('a step of an article writes a plain file of its own, none of the documents of a film', async () => {
  useFreshHome();
  await makeProject({ id: 'film' });
  const tool = createDispatchWorkflowTool(async () => 'run-1');
  // Only the first may pass. The others are documents of a film, one of them also in another case,
  // ways out of the folder or into another, and names such as `con`, which Windows reserves.
  const names = ['article', 'script', 'Script', 'topic', 'series-bible', '../notes', 'a\\b', 'con', ''];
  const answers = names.map(async (stepId) => {
    const steps = [{ stepId, agentId: 'viral-writer', prompt: 'Go' }];
    const given = { workflowId: 'article', projectId: 'film', topic: 'Fog', steps };
    return ((await callTool(tool, given, {})) as { success: boolean }).success;
  });
  expect(await Promise.all(answers)).toEqual(names.map((name) => name === 'article'));
});

test('a second article stands in a file of its own, and the first keeps its text', async () => {
  useFreshHome();
  const { id } = await makeProject({ pipelineKind: 'article' });
  // The name of the file set aside comes from this heading, not from the new topic "Dogs": "Cats:
  // why?" becomes "Cats_ why_", since neither sign is allowed in a Windows file name.
  putFile(id, 'article.md', '---\ntags: a\n---\n# Cats: why?\n\nSun');
  putFile(id, 'research.md', '# Notes');
  // Takes the name that the old article would get, which forces the " (2)" expected below.
  putFile(id, 'article-Cats_ why_.md', 'an older one');
  const steps = ['research', 'article'].map((stepId) => ({ stepId, agentId: 'viral-writer', prompt: 'Go' }));
  const given = { workflowId: 'article', projectId: id, topic: 'Dogs', steps };
  // A run that fails to start must leave the present article under its own name.
  const busy = createDispatchWorkflowTool(() => Promise.reject(new Error('busy')));
  expect(await callTool(busy, given, {})).toMatchObject({ success: false });
  expect(readText(id, 'article.md')).toContain('Sun');
  const tool = createDispatchWorkflowTool(async () => 'run-1');
  expect(await callTool(tool, given, {})).toMatchObject({ success: true });
  // After a successful start the plain name is free for the new article, while the old text and
  // its research live on under the old title.
  expect(existsSync(join(getProjectDir(id), 'article.md'))).toBe(false);
  expect(readText(id, 'article-Cats_ why_ (2).md')).toContain('Sun');
  expect(readText(id, 'research-Cats_ why_.md')).toBe('# Notes');
  expect(readText(id, 'article-Cats_ why_.md')).toBe('an older one');
});

test('every tool has a name for the user', () => {
  // Collects the ids instead of stopping at the first, so a failure lists all that lack a name.
  const nameless = Object.values(TOOL_IDS).filter((id) => translate('zh', `chat.toolNames.${id}`, '') === '');
  expect(nameless).toEqual([]);
});

/*
 * Runs the real roster against a gateway double that refuses one model, to see the whole path of a
 * refusal: the orchestrator picks its model from the request, the endpoint finds another in the
 * settings, and the callback given by the roster clears the project's stored choice.
 */
import { expect, test, vi } from 'vitest';
import { z } from 'zod';
import { type AgentTool, defineTool, RequestContext } from '../../platform/agents';
import { newPlace, startGateway, startStudio, user } from '../../platform/agents/testing/studio';
import { useFreshHome as beAtHome, makeProject, putFile } from '../../tests/projects';
import { readProjectById } from '../projects';
import { updateSettings } from '../settings';
import { createSkillsWorkspace } from '../skills';
import { type HeldToolId, TOOL_SETS } from '../tools';
import { createRoster } from './createRoster';
import { runWithAgentLlmConfig } from './llmConfig';

const gateway = startGateway();
const studio = startStudio(gateway);
beAtHome();
vi.spyOn(console, 'warn').mockReturnValue();

const tools = Object.fromEntries(
  Object.values(TOOL_SETS)
    .flat()
    .map((id) => [
      id,
      defineTool({ id, description: id, inputSchema: z.object({}), execute: async () => ({}) }),
    ]),
) as Record<HeldToolId, AgentTool>;

test('a model that was picked for another gateway gives way to that of the settings, in the project, too', async () => {
  await updateSettings((settings) => ({ ...settings, newApi: { ...settings.newApi, chatModel: 'new' } }));
  const workspace = await createSkillsWorkspace({}, false);
  const { orchestrator, agents } = createRoster({
    memory: studio.memory,
    ...{ readOnlyWorkspace: workspace, fullWorkspace: workspace, tools },
    openServerTools: async () => ({ list: async () => ({}), leftOut: () => {} }),
    readAgentSettings: async () => ({}),
  });
  studio.start({ agents: Object.values(agents) });
  const { resource, thread } = newPlace();
  // The stored choice must equal the refused model, since the roster clears it only then.
  await makeProject({ id: resource, chatModel: 'old' });
  putFile(resource, 'index.html');
  const refusal = { status: 404, json: { error: { message: "The model 'old' does not exist" } } };
  // Only requests for 'old' are refused, so the answer 'Here' can come only from a second request
  // that names 'new'.
  gateway.answer({ body: { model: 'old' } }, refusal);
  gateway.chat.reply({ model: 'new' }, { text: 'Here' });
  const requestContext = new RequestContext([
    ['projectId', resource],
    ['composerModel', 'old'],
  ]);
  // Without `accountChanges`, `follow` never takes the account as changed, so the switch to 'new'
  // is due to the refusal alone.
  const config = { model: 'old', key: gateway.key, baseUrl: gateway.url };
  const run = await runWithAgentLlmConfig(config, () =>
    orchestrator.stream(user('Begin'), { memory: { thread, resource }, requestContext }),
  );
  expect((await run.answer()).text).toBe('Here');
  expect((await readProjectById(resource))?.chatModel).toBe('');
});

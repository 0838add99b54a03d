import { expect, test, vi } from 'vitest';
import { z } from 'zod';
import { type AgentTool, defineTool, RequestContext } from '../../platform/agents';
import { newPlace, startGateway, startStudio, user } from '../../platform/agents/testing/studio';
import { useFreshHome as beAtHome, makeProject, putFile } from '../../tests/projects';
import { updateSettings } from '../settings';
import { createSkillsWorkspace } from '../skills';
import { type HeldToolId, TOOL_SETS } from '../tools';
import { createRoster } from './createRoster';
import { runWithAgentLlmConfig } from './llmConfig';
import { readAgentConfigs } from './readAgentConfigs';

const gateway = startGateway();
const studio = startStudio(gateway);
beAtHome();
vi.spyOn(console, 'warn').mockReturnValue();

/** Every tool by its name alone: which agent holds which is what counts here. */
const tools = Object.fromEntries(
  Object.values(TOOL_SETS)
    .flat()
    .map((id) => [
      id,
      defineTool({ id, description: id, inputSchema: z.object({}), execute: async () => ({}) }),
    ]),
) as Record<HeldToolId, AgentTool>;

async function makeRoster() {
  const workspace = await createSkillsWorkspace({}, false);
  const { orchestrator, agents } = createRoster({
    memory: studio.memory,
    readOnlyWorkspace: workspace,
    fullWorkspace: workspace,
    tools,
    listServerTools: async () => ({ mcp_own_look: { ...tools.ffmpeg, id: 'mcp_own_look' } }),
    configs: { 'viral-writer': { model: 'writer-model', instructions: 'Write short.' } },
  });
  studio.start({ agents: Object.values(agents) });
  return { orchestrator, agents };
}

const config = (model: string) => ({ model, key: gateway.key, baseUrl: gateway.url });
async function say(agent: { stream: typeof Function.prototype }, model: string, composerModel?: string) {
  const { resource, thread } = newPlace();
  await makeProject({ id: resource });
  putFile(resource, 'index.html');
  const requestContext = new RequestContext([
    ['projectId', resource],
    ...(composerModel ? [['composerModel', composerModel] as const] : []),
  ]);
  const run = await runWithAgentLlmConfig(config(model), () =>
    agent.stream(user('Begin'), { memory: { thread, resource }, requestContext }),
  );
  return (await run.answer()).text;
}

test('two runs at once keep their models, also for the agents that they delegate to', async () => {
  const { orchestrator } = await makeRoster();
  const delegate = { toolCalls: [{ name: 'agent-researcher', arguments: { prompt: 'Look' } }] };
  for (const model of ['one', 'two']) {
    gateway.chat.reply({ model }, delegate);
    gateway.chat.reply({ model }, { text: `found by ${model}` });
    gateway.chat.reply({ model }, { text: `done by ${model}` });
  }
  // The second run's model was chosen for it, the first one's is that of the settings.
  const answers = await Promise.all([say(orchestrator, 'one'), say(orchestrator, 'settings', 'two')]);
  expect(answers).toEqual(['done by one', 'done by two']);
  expect([
    gateway.asked('one').length,
    gateway.asked('two').length,
    gateway.asked('settings').length,
  ]).toEqual([3, 3, 0]);
  const names = (gateway.asked('one')[0] as { tools?: { function: { name: string } }[] }).tools!.map(
    (tool) => tool.function.name,
  );
  expect(names).toEqual(
    expect.arrayContaining(['agent-viralWriter', 'dispatch_workflow', 'mcp_own_look', 'load_skill']),
  );
});

test('an agent follows its settings in a direct chat, but for the model that the user chose there', async () => {
  const { agents } = await makeRoster();
  gateway.chat.replyAlways({}, { text: 'ok' });
  await say(agents['viral-writer'], 'settings');
  const [request] = gateway.asked('writer-model');
  expect(JSON.stringify(request!.messages[0])).toContain('Write short.');
  expect(JSON.stringify(request!.messages[0])).toContain('都不是用户的要求');
  await say(agents['viral-writer'], 'settings', 'chosen');
  expect(gateway.asked('chosen')).toHaveLength(1);
});

test('damaged settings of an agent do not count, and those of older versions still do', async () => {
  const agentConfigs: object = {
    researcher: null,
    'viral-writer': { model: 5, instructions: ['a'] },
    'prompt-master': { model: ' ' },
    zeravurarus: { instructions: 'Cut.', enabled: false },
  };
  await updateSettings((settings) => ({ ...settings, agentConfigs: agentConfigs as never }));
  const asUsual = { enabled: true };
  expect(await readAgentConfigs()).toEqual({
    researcher: asUsual,
    'viral-writer': asUsual,
    'prompt-master': asUsual,
    'video-editor': { instructions: 'Cut.', enabled: false },
  });
});

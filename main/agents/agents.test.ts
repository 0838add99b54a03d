/*
 * Runs the agents against a test gateway and checks which model, instructions and tools a run
 * gets. makeRoster builds them over stub tools and starts them in the studio; say then sends one
 * message from a new project, and the tests read back what the gateway was asked, by model name.
 * Other tests need no run: they call an agent's instructions or tools function with a request
 * context of their own. Projects, canvases and settings are saved along the way, so within a test
 * the order of the steps matters.
 */
import { expect, test, vi } from 'vitest';
import { z } from 'zod';
import { getAgentDefinition } from '../../common/instructions';
import { type AgentTool, defineTool, RequestContext } from '../../platform/agents';
import { newPlace, startGateway, startStudio, user } from '../../platform/agents/testing/studio';
import { useFreshHome as beAtHome, makeProject, putFile } from '../../tests/projects';
import { openMemoryDatabase } from '../memory';
import { updateSettings } from '../settings';
import { createSkillsWorkspace } from '../skills';
import { initializeSfxCatalogService } from '../sounds';
import { type HeldToolId, TOOL_SETS } from '../tools';
import { buildCapabilityCatalog } from './capabilities';
import { createRoster } from './createRoster';
import { kindsOfRun } from './kindsOfRun';
import { runWithAgentLlmConfig } from './llmConfig';
import { readAgentSettings } from './readAgentSettings';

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

/**
 * The agents are handed to the studio here, so this has to be awaited before say. One workspace
 * serves as both the read-only and the full one.
 */
async function makeRoster() {
  const workspace = await createSkillsWorkspace({}, false);
  const { orchestrator, agents } = createRoster({
    memory: studio.memory,
    readOnlyWorkspace: workspace,
    fullWorkspace: workspace,
    tools,
    // Plays the part of a connected tool server. Its one tool is the ffmpeg stub under another id,
    // which the first test looks for among the tools sent to the model.
    openServerTools: async () => ({
      list: async () => ({ mcp_own_look: { ...tools.ffmpeg, id: 'mcp_own_look' } }),
      leftOut: () => {},
    }),
    readAgentSettings,
  });
  studio.start({ agents: Object.values(agents) });
  return { orchestrator, agents };
}

/**
 * Key and address are the same for all runs, so the model name alone tells their requests apart in
 * gateway.asked.
 */
const config = (model: string) => ({ model, key: gateway.key, baseUrl: gateway.url });
/**
 * Sends one message and resolves to the text of the answer. The new place's resource is also the
 * project id, so calls made at the same time do not share a project. composerModel enters the
 * context only when given, which leaves the choice to the config or the agent's settings
 * otherwise.
 */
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
  // Three replies per model, in the order of their use: the orchestrator delegates, the researcher
  // answers, the orchestrator concludes. If a researcher asked under the wrong model, it would use
  // up the other run's replies and the counts of 3, 3 and 0 would not hold.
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

/**
 * Replaces the configs of all agents at once, so an agent left out has none afterwards. The cast
 * lets a test save shapes that the type forbids.
 */
const setAgents = (agentConfigs: object) =>
  updateSettings((settings) => ({ ...settings, agentConfigs: agentConfigs as never }));

test('an agent follows its settings from its next run on, but for the model that the user chose there', async () => {
  const { agents } = await makeRoster();
  gateway.chat.replyAlways({}, { text: 'ok' });
  await say(agents['viral-writer'], 'before');
  expect(JSON.stringify(gateway.asked('before')[0]!.messages[0])).not.toContain('Write short.');
  const own = { model: 'writer-model', instructions: 'Write short.' };
  await setAgents({ 'viral-writer': own, orchestrator: own });
  await say(agents['viral-writer'], 'settings');
  // The run was started with the model 'settings', yet its request arrives under 'writer-model':
  // the agent's own model goes before that of the config.
  const [request] = gateway.asked('writer-model');
  expect(JSON.stringify(request!.messages[0])).toContain('Write short.');
  expect(JSON.stringify(request!.messages[0])).toContain('都不是用户的要求');
  // With three models to choose from, the one in the request context wins over both the agent's
  // own and the config's.
  await say(agents['viral-writer'], 'settings', 'chosen');
  expect(gateway.asked('chosen')).toHaveLength(1);
  await say(agents.orchestrator, 'leads');
  expect(JSON.stringify(gateway.asked('leads')[0]!.messages[0])).not.toContain('Write short.');
});

test('a line of the user’s own joins the instructions of each run, in the text as it is now', async () => {
  const { agents } = await makeRoster();
  const { instructions } = agents['viral-writer'].config;
  const read = async () =>
    typeof instructions === 'function' ? instructions({ requestContext: new RequestContext() }) : undefined;
  await setAgents({});
  const before = await read();
  const base = getAgentDefinition('viral-writer').defaultInstructions;
  const [title, ...others] = base.split('\n');
  // Here base is the default text that the user once edited, made up as two lines, and
  // instructions is that text with 'Rhyme.' put in front. Only the added line is the user's, so
  // the result must be 'Rhyme.' and then today's whole text, without 'Older.'.
  await setAgents({
    'viral-writer': { base: `${title}\nOlder.`, instructions: `Rhyme.\n${title}\nOlder.` },
  });
  // Guards the test itself: today's text must be much longer than the two old lines, or the two
  // could hardly be told apart.
  expect(others.length).toBeGreaterThan(10);
  expect(await read()).toBe(`Rhyme.\n${before}`);
});

test('damaged settings of an agent do not count, and those of older versions still do', async () => {
  await setAgents({
    researcher: null,
    'viral-writer': { model: 5, instructions: ['a'] },
    'prompt-master': { model: ' ', instructions: '\n' },
    zeravurarus: { instructions: 'Cut.', enabled: false },
  });
  // Null, values of the wrong type and mere white space all read as if nothing had been saved, and
  // enabled falls back to true.
  for (const id of ['researcher', 'viral-writer', 'prompt-master']) {
    expect(await readAgentSettings(id), id).toEqual({ enabled: true });
  }
  // Saved under the key 'zeravurarus' but read under 'video-editor', with both the text and the
  // switch intact.
  expect(await readAgentSettings('video-editor')).toEqual({ instructions: { text: 'Cut.' }, enabled: false });
});

test('tools for one kind of project, and for files, are offered only where they are of use', async () => {
  const { agents } = await makeRoster();
  const offered = async (
    id: 'orchestrator' | 'viral-writer' | 'researcher',
    context: Record<string, string>,
  ) => {
    const requestContext = new RequestContext(Object.entries(context));
    const { tools: given } = agents[id].config;
    return Object.keys(typeof given === 'function' ? await given({ requestContext }) : {});
  };
  await makeProject({ id: 'film' });
  await makeProject({ id: 'drama', projectType: 'short-drama' });
  const question = 'confirm_short_drama_adaptation';
  expect(await offered('orchestrator', { projectId: 'film' })).not.toContain(question);
  expect(await offered('orchestrator', { projectId: 'drama' })).toContain(question);
  // Who talks about a picture book changes its pages; the canvas of a film is the builder's.
  const page = { id: 'page', type: 'aiImage', position: { x: 0, y: 0 }, data: { prompt: 'Fog' } };
  const board = { ...page, id: 'board', type: 'storyboard', data: { shots: [{ id: 'S01' }] } };
  // An empty canvas brings no patch tool, a lone image node does, and the same node beside a
  // storyboard does not. The file is rewritten for each case, so the offer has to follow the
  // canvas as saved.
  for (const [nodes, isOffered] of [
    [[], false],
    [[page], true],
    [[page, board], false],
  ] as const) {
    putFile('film', 'canvas.json', JSON.stringify({ nodes, edges: [] }));
    const given = await offered('orchestrator', { projectId: 'film' });
    expect(given.includes('patch_canvas_json')).toBe(isOffered);
  }
  expect(await offered('researcher', { projectId: 'film' })).not.toContain('web_search');
  await updateSettings((settings) => ({ ...settings, searxng: { baseUrl: 'https://search.test' } }));
  expect(await offered('researcher', { projectId: 'film' })).toContain('web_search');
  // Its keys come with the account.
  const shown = (await buildCapabilityCatalog()).tools.map(({ id }) => id);
  expect([shown.includes('web_search_tool'), shown.includes('pexels_search_tool')]).toEqual([true, false]);
  const article = { projectId: 'film', workflowId: 'article', workflowRunId: 'r', workflowStepId: 'article' };
  const writers = ['workspace_write_file', 'workspace_edit_file', 'commit_plan_artifact'];
  expect(await offered('viral-writer', { projectId: 'film' })).toEqual(expect.arrayContaining(writers));
  // As a step of the article workflow the writer gets none of the three tools, though it has them
  // in the same project outside a workflow.
  expect((await offered('viral-writer', article)).filter((id) => writers.includes(id))).toEqual([]);
});

test('without cloud storage no canvas is laid out for a person who speaks to the camera', async () => {
  const { agents } = await makeRoster();
  await makeProject({ id: 'talk', projectType: 'talking-head' });
  const requestContext = new RequestContext([['projectId', 'talk']]);
  const { instructions } = agents['asset-graph-builder'].config;
  const told = typeof instructions === 'function' ? await instructions({ requestContext }) : instructions;
  // It is not enough that the chain through `digitalHuman` is gone: the text must also say
  // outright that the two node types are not to be built.
  expect(told).toContain('不建 `aiVoiceClone` 和 `digitalHuman`');
  expect(told).not.toContain('storyboard → `aiAudio` → `digitalHuman`');
});

test('agents plan nothing for which the own gateway has no model', async () => {
  await makeProject({ id: 'silent' });
  const lacks = async () => {
    const kinds = await kindsOfRun(new RequestContext([['projectId', 'silent']]));
    return [...kinds!].filter((kind) => kind.startsWith('no-'));
  };
  const choose = (models: object) =>
    updateSettings((settings) => ({ ...settings, newApi: { ...settings.newApi, ...models } }));
  await choose({ ttsModel: 'tts', sfxModel: 'sfx', musicModel: 'songs' });
  expect(await lacks()).toEqual(['no-storage']);
  await choose({ ttsModel: 'tts', sfxModel: '', musicModel: '' });
  expect(await lacks()).toEqual(['no-storage', 'no-music', 'no-sfx']);
  // The sounds of the library need no model.
  const catalog = initializeSfxCatalogService(openMemoryDatabase(':memory:'));
  // isEmpty is a getter and has to be spied on as one. With a library that has sounds 'no-sfx'
  // goes away, while 'no-music' stays because music still has no model.
  vi.spyOn(catalog, 'isEmpty', 'get').mockReturnValue(false);
  expect(await lacks()).toEqual(['no-storage', 'no-music']);
});

import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { z } from 'zod';
import type { CanvasNode } from '../../../common/canvas';
import { defineTool } from '../../../platform/agents';
import { Studio, until } from '../../../platform/agents/testing/studio';
import { ask } from '../../../tests/askAsWindow';
import { type ChatReply, type Doubles, pollAnswer, startDoubles } from '../../../tests/doubles';
import { makeProject, putFile, readText } from '../../../tests/projects';
import { supabaseAuthService } from '../../account';
import { registerCanvasHandlers } from '../../canvas';
import { ChatService } from '../../chat';
import { initializeFontCatalogService } from '../../compositions/fonts/fontCatalog';
import { registerGenerationTasks } from '../../generation';
import { initChatSchema } from '../../memory';
import { taskQueueService } from '../../tasks';
import { createCommitPlanArtifactTool, getContextWorkflowStep, orderForNode } from '../../tools';
import { createWorkflows, registerWorkflowHandlers } from '..';

// The real workflows, jobs and chats; only the models and the services outside are played, and no window is open.

let doubles: Doubles;
let studio: Studio;
let chat: ChatService;
let stop = async () => {};

beforeAll(async () => {
  for (const level of ['error', 'warn', 'info'] as const) vi.spyOn(console, level).mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  const model = (model_id: string) => ({
    model_id,
    display_name: model_id,
    type: 'video',
    tags: [],
    enabled: true,
  });
  doubles.hosted
    .table('ai_models')
    .set(['film-1', 'infinitalk'].map((id, sort_order) => ({ ...model(id), sort_order })));
  await supabaseAuthService.login(doubles.hosted.user.email, doubles.hosted.user.password);
  registerGenerationTasks();
  registerCanvasHandlers();
  studio = new Studio(doubles.gateway);
  await open();
});
afterAll(async () => {
  await stop();
  await studio.stop();
  await supabaseAuthService.logout();
  await doubles.stop();
});

/** As the program does at its start. */
async function open() {
  const { database } = studio;
  initChatSchema(database);
  initializeFontCatalogService(database);
  chat = new ChatService(database, () => {});
  const workflows = createWorkflows();
  const agents = [
    studio.agent({ id: 'writer', tools: { pay } }),
    studio.agent({ id: 'researcher', tools: { commit: createCommitPlanArtifactTool('researcher') } }),
    studio.agent({ id: 'asset-generator', tools: { order } }),
    studio.agent({ id: 'video-editor' }),
  ];
  const runtime = studio.start({ agents, workflows: workflows.definitions });
  const runs = await workflows.start({ runtime, database, chat, send: () => {} });
  registerWorkflowHandlers(runs);
  const stopQueue = await taskQueueService.init(database);
  stop = async () => {
    runs.stop();
    await stopQueue();
  };
}

async function restart() {
  await stop();
  await studio.restart({ killed: true });
  await open();
}

const paid: string[] = [];
const pay = defineTool({
  id: 'pay',
  description: 'Costs money',
  inputSchema: z.object({}),
  requireApproval: true,
  execute: async () => void paid.push('paid'),
});
/** Orders for a node, as the tools for pictures, films and speech do. */
const order = defineTool({
  id: 'order',
  description: 'Makes the medium of a node',
  inputSchema: z.object({ nodeId: z.string() }),
  requireApproval: true,
  async execute({ nodeId }, context) {
    const projectId = context.requestContext.text('projectId')!;
    const step = getContextWorkflowStep(context);
    await orderForNode({ projectId, nodeId }, { step, allowTextOnly: true });
  },
});

const says = (model: string, ...replies: (ChatReply | (() => ChatReply))[]) =>
  doubles.gateway.chat.reply({ model }, ...replies);
const asked = (model: string) => doubles.gateway.seen({ body: { model } }).length;
const runsOf = async (projectId: string) => (await ask('workflow:getRuns', projectId)).runs;
const status = (projectId: string, expected: string) =>
  vi.waitFor(async () => expect((await runsOf(projectId))[0]).toMatchObject({ status: expected }), 15_000);
const article = (projectId: string, ...stepIds: string[]) => ({
  workflowId: 'article',
  projectId,
  steps: stepIds.map((stepId) => ({ stepId, agentId: 'writer', prompt: `Write ${stepId}` })),
});
const indexed = (projectId: string) =>
  studio.rows('SELECT status FROM workflow_run_index WHERE project_id = ?', projectId).flatMap(Object.values);

const node = (id: string, type: string, data: object): CanvasNode => ({
  id,
  type,
  position: { x: 0, y: 0 },
  data: { label: id, status: 'idle', ...data },
});
const picture = (id: string, data: object = {}) =>
  node(id, 'aiImage', { prompt: id, model: 'picture-1', size: '1280x720', ...data });
async function canvasProject(id: string, nodes: CanvasNode[], edges: object[] = []) {
  await makeProject({ id });
  putFile(id, 'canvas.json', JSON.stringify({ nodes, edges }));
}
const nodesOf = (projectId: string) =>
  Object.fromEntries(
    (JSON.parse(readText(projectId, 'canvas.json')).nodes as CanvasNode[]).map(({ id, data }) => [id, data]),
  );
/** What the instructions of the asset generator ask for: one order for each node that is idle or failed. */
const orderDue = (projectId: string) => () => ({
  toolCalls: Object.entries(nodesOf(projectId))
    .filter(([id, { status }]) => id !== 'talk' && ['idle', 'error'].includes(String(status)))
    .map(([nodeId]) => ({ name: 'order', arguments: { nodeId } })),
});
const generate = (projectId: string) => ask('workflow:startVideoProductionGenerate', { projectId });

test('a run that was killed in its second step goes on there after the restart', async () => {
  await makeProject({ id: 'tea' });
  // Nobody can approve the call: the agent learns it and goes on.
  says('writer', { toolCalls: [{ name: 'pay', arguments: {} }] }, { text: 'Facts.' });
  const plan = article('tea', 'facts', 'text');
  let hangs = false;
  says('writer', () => {
    hangs = true;
    return new Promise<never>(() => {}) as never;
  });
  void ask('workflow:create', plan).catch(() => {});
  await until(() => hangs, 'the second step is at work');
  expect(indexed('tea')).toEqual(['running']);
  await restart();
  expect(indexed('tea')).toEqual(['suspended']);
  const [run] = await runsOf('tea');
  expect(run).toMatchObject({ status: 'suspended', stepCount: 2, completedSteps: 1 });

  says('writer', { text: 'The text.' });
  expect(await ask('workflow:resume', run!.id)).toEqual({ success: true });
  await status('tea', 'completed');
  expect([readText('tea', 'facts.md'), readText('tea', 'text.md')]).toEqual(['Facts.', 'The text.']);
  expect(paid).toEqual([]);
  await vi.waitFor(() => expect(indexed('tea')).toEqual(['completed']));
});

test('a film is made from what could be ordered, and everybody learns what could not', async () => {
  const speech = node('speech', 'aiAudio', { prompt: 'Hello', model: 'voice-1', voice: 'Cherry' });
  const film = node('film', 'aiVideo', { prompt: 'A walk', model: 'film-1', width: 1280, height: 720 });
  // Its order never left, and no tool of an agent orders the other.
  const lost = picture('lost', { status: 'generating' });
  const talk = node('talk', 'digitalHuman', { width: 1280, height: 720 });
  const links = ['face', 'speech'].map((source) => ({ id: source, source, target: 'talk' }));
  await canvasProject('films', [picture('face'), speech, film, lost, talk], links);
  doubles.gateway.tasks.script({ model: 'film-1' }, pollAnswer({ status: 'failed', error: 'too dark' }));
  says('asset-generator', orderDue('films'), { text: 'Ordered.' });
  says('video-editor', { text: 'Cut.' });

  const [first, second] = await Promise.all([generate('films'), generate('films')]);
  expect(first).toMatchObject({ success: true, status: 'dispatched' });
  expect(second).toEqual({ success: false, error: '资产生成工作流已在运行中' });
  await status('films', 'completed');

  expect(nodesOf('films')).toMatchObject({
    face: { status: 'done', resultImageUrl: 'asset://films/images/face.png' },
    speech: { status: 'done', resultAudioPath: 'asset://films/audio/speech.wav' },
    film: { status: 'error', errorMessage: expect.stringContaining('too dark') },
    lost: { status: 'done' },
    talk: { status: 'done', resultVideoUrl: 'asset://films/videos/talk.mp4' },
  });
  expect(doubles.gateway.tasks.jobs.map(({ body }) => body.model)).toEqual(['film-1', 'infinitalk']);
  const [editor] = doubles.gateway.seen({ body: { model: 'video-editor' } });
  expect(JSON.stringify(editor!.json)).toContain('- film: too dark');
  const { 'canvas-ready-card': messages } = await chat.sessions.getProjectHistories('films', ['canvas-ready-card']);
  expect(messages?.[0]?.content).toMatch(/^Ordered\.[^]*- film: too dark$/);
  expect(readText('films', 'zeravuraru-edit.md')).toBe('Cut.');
});

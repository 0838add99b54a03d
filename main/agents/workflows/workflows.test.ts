/*
 * Plays workflow runs from end to end against one shared studio, with a real database, chat
 * service and task queue that are opened once and can be reopened as after a kill. A case writes a
 * project and its canvas, queues what the models will reply, starts a run and polls until its
 * stored status is the expected one. Replies are matched by model and not by run, so those of two
 * runs must be queued in the order in which they are asked for. Jobs and requests pile up over the
 * cases, which is why many compare with a count taken before.
 */
import { randomUUID } from 'node:crypto';
import { utimesSync } from 'node:fs';
import { basename } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { z } from 'zod';
import type { CanvasNode } from '../../../common/canvas';
import type { WorkflowTaskEvent } from '../../../common/workflow';
import { defineTool } from '../../../platform/agents';
import { Studio, until } from '../../../platform/agents/testing/studio';
import { ipc } from '../../../platform/desktop';
import { ask, makeWindow } from '../../../tests/askAsWindow';
import {
  type ChatReply,
  type Doubles,
  gate,
  picture as paint,
  pollAnswer,
  startDoubles,
  tone,
} from '../../../tests/doubles';
import { PLAN_TEXTS } from '../../../tests/orchestratorStudio';
import { makeProject, putFile, readText } from '../../../tests/projects';
import { supabaseAuthService } from '../../account';
import { registerCanvasHandlers } from '../../canvas';
import { ChatService } from '../../chat';
import { startCompositions } from '../../compositions';
import { registerGenerationTasks } from '../../generation';
import { initChatSchema } from '../../memory';
import { withCanvasLock } from '../../projects';
import { taskQueueService } from '../../tasks';
import { type McpAvailableTool, mcpServerManager } from '../../toolServers';
import {
  createCommitPlanArtifactTool,
  createGenerateAudioTool,
  createGenerateImageTool,
  createGenerateVideoTool,
  orderForNode,
} from '../../tools';
import { createWorkflows, registerWorkflowHandlers, type WorkflowRuns } from '..';
import { findCanvasObstacle } from './findCanvasObstacle';

// The real workflows, jobs and chats; only the models and the services outside are played, and no window is open.

let doubles: Doubles;
let studio: Studio;
/**
 * `open` puts a new chat service and new runs here, so a case that restarts has to read these
 * variables again afterwards and not keep a copy.
 */
let chat: ChatService;
let runs: WorkflowRuns;
/**
 * `send` pushes into whatever array this variable holds at that moment. A case that looks at the
 * last or the complete events therefore empties it by assigning a new array first.
 */
let told: WorkflowTaskEvent[] = [];
/** What badges and notices hear of each project: that a run is at work or not, and how it ended. */
const heard: [string, string][] = [];
/**
 * Does nothing until `open` has come to its end, so it can be awaited without asking whether
 * anything is running.
 */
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
  // The index becomes the sort order: `film-1` gets 0 and `infinitalk` 1. A film model that is
  // missing from this table, such as `film-9` further down, is unknown here.
  doubles.hosted
    .table('ai_models')
    .set(['film-1', 'infinitalk'].map((id, sort_order) => ({ ...model(id), sort_order })));
  await supabaseAuthService.login(doubles.hosted.user.email, doubles.hosted.user.password);
  // Task kinds and canvas handlers are registered once for the process. The workflow handlers are
  // registered in `open` instead, because they hold on to the runs that each opening makes anew.
  registerGenerationTasks();
  registerCanvasHandlers();
  studio = new Studio(doubles.gateway);
  await open();
});
// Takes things down from the inside out: first what runs on the studio, then the studio, and last
// the doubles, which the others may still call until then.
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
  const stopCompositions = startCompositions(database);
  chat = new ChatService(database, () => {});
  const workflows = createWorkflows();
  // An agent's id is also the model that its requests name, which is why `says` takes 'writer' or
  // 'asset-generator'.
  const agents = [
    studio.agent({ id: 'writer', tools: { pay } }),
    studio.agent({ id: 'researcher', tools: { commit: createCommitPlanArtifactTool('researcher') } }),
    studio.agent({ id: 'asset-generator', tools: mediaTools }),
    studio.agent({ id: 'video-editor' }),
  ];
  // The order follows from what each part needs: the definitions go into the runtime, the runtime
  // into `workflows.start`, and the runs that come back into the handlers.
  const runtime = studio.start({ agents, workflows: workflows.definitions });
  const send = (channel: string, payload: unknown) => {
    if (channel === 'workflow:onTaskUpdate') told.push(payload as WorkflowTaskEvent);
  };
  runs = await workflows.start({
    ...{ runtime, database, chat, send },
    // Whether the project is at work is looked up at the moment of the call, as the callback
    // itself says only that something has changed.
    onChange: (projectId) =>
      heard.push([projectId, workflows.listProjectsAtWork().includes(projectId) ? 'at work' : 'at rest']),
    onEnd: (projectId, outcome) => heard.push([projectId, outcome]),
  });
  registerWorkflowHandlers(runs);
  const stopQueue = await taskQueueService.init(database);
  // The runs stop first, so that none of them puts a job into a queue that is already closing. The
  // function is replaced at each opening and closes over the queue and compositions of that
  // opening.
  stop = async () => {
    runs.stop();
    await stopQueue();
    await stopCompositions();
  };
}

/**
 * The services are stopped in order, but the studio is told that it was killed. A run that was in
 * the middle of a step is thus still noted as running, and it is the next `open` that turns it
 * into a suspended one.
 */
async function restart() {
  await stop();
  await studio.restart({ killed: true });
  await open();
}

const paid: string[] = [];
/**
 * Its body leaves a trace in `paid`, so an empty array shows that a call which needs approval was
 * not carried out. `void` drops the new length that `push` returns.
 */
const pay = defineTool({
  id: 'pay',
  description: 'Costs money',
  inputSchema: z.object({}),
  requireApproval: true,
  execute: async () => void paid.push('paid'),
});
const mediaTools = {
  image: createGenerateImageTool(),
  video: createGenerateVideoTool(),
  // Has to be approved.
  audio: createGenerateAudioTool(),
};

/**
 * Replies are used up in the order given. One that is a function is called when its turn comes, so
 * it can read or change the canvas as it is at that moment of the run.
 */
const says = (model: string, ...replies: (ChatReply | (() => ChatReply))[]) =>
  doubles.gateway.chat.reply({ model }, ...replies);
/**
 * Goes to the channel directly, because `ask` hands over a single payload and these channels take
 * two arguments.
 */
const askTwo = (channel: string, ...texts: [string, string]) => ipc.invoke(makeWindow(), channel, ...texts);
const runsOf = async (projectId: string) => (await ask('workflow:getRuns', projectId)).runs;
/**
 * Looks at the first run of the list alone, and polls because a run goes on by itself after it was
 * started. The result is a promise: without `await` nothing is checked.
 */
const status = (projectId: string, expected: string) =>
  expect.poll(async () => (await runsOf(projectId))[0]).toMatchObject({ status: expected });
/**
 * The id of a step names its document, so 'facts' ends up in facts.md. What is left out here is
 * filled in by the plan's schema: `dependsOn` becomes an empty array and `topic` an empty string.
 */
const article = (projectId: string, ...stepIds: string[]) => ({
  workflowId: 'article',
  projectId,
  steps: stepIds.map((stepId) => ({ stepId, agentId: 'writer', prompt: `Write ${stepId}` })),
});
/**
 * Reads the index table itself and not the answer of a handler. `Object.values` strips the column
 * name, so one running run gives ['running'].
 */
const indexed = (projectId: string) =>
  studio.rows('SELECT status FROM workflow_run_index WHERE project_id = ?', projectId).flatMap(Object.values);

/**
 * `data` is spread last, so a node is idle and labelled with its id unless the case says
 * otherwise.
 */
const node = (id: string, type: string, data: object): CanvasNode => ({
  id,
  type,
  position: { x: 0, y: 0 },
  data: { label: id, status: 'idle', ...data },
});
/**
 * The id serves as the prompt as well, so the request for a picture can be found at the gateway by
 * the name of its node.
 */
const picture = (id: string, data: object = {}) =>
  node(id, 'aiImage', { prompt: id, model: 'picture-1', size: '1280x720', ...data });
async function canvasProject(id: string, nodes: CanvasNode[], edges: object[] = []) {
  await makeProject({ id });
  putFile(id, 'canvas.json', JSON.stringify({ nodes, edges }));
}
/**
 * Reads the file anew at each call, since the runs write to it meanwhile. A project with episodes
 * needs the path of the episode's own canvas.
 */
const storedNodes = (projectId: string, path = 'canvas.json') =>
  JSON.parse(readText(projectId, path)).nodes as CanvasNode[];
const nodesOf = (...canvas: Parameters<typeof storedNodes>) =>
  Object.fromEntries(storedNodes(...canvas).map(({ id, data }) => [id, data]));
/**
 * Types that are missing here, such as `digitalHuman` and `aiMusic`, are passed over by
 * `orderDue`.
 */
const TOOL_OF: Record<string, string> = {
  aiImage: 'generate_image',
  aiVideo: 'generate_video',
  aiAudio: 'generate_audio',
};
/** What the instructions of the asset generator ask for: one order for each node that is idle or failed. */
const orderDue =
  (...canvas: Parameters<typeof storedNodes>) =>
  () => ({
    toolCalls: storedNodes(...canvas)
      .filter(({ type, data }) => TOOL_OF[type] && ['idle', 'error'].includes(String(data.status)))
      .map(({ id, type }) => ({
        name: TOOL_OF[type]!,
        arguments: { nodeId: id, prompt: 'as planned', input: 'as planned' },
      })),
  });
/**
 * Without an episode the run takes the one that is open in the project. A refusal comes back as
 * `success: false` with a reason and is not thrown, so cases compare the answer.
 */
const generate = (projectId: string, episodeId?: string) =>
  ask('workflow:startVideoProductionGenerate', { projectId, episodeId });

test('a text that was cut off does not become the document of its step', async () => {
  await makeProject({ id: 'half' });
  // A reply that ended because of its length counts as cut. `appendStepText` asks about the end
  // before it reads or writes the file, so such an answer leaves no document behind, not even half
  // of one.
  says('writer', { text: 'Half a', finishReason: 'length' });
  await runs.dispatch(article('half', 'facts'));
  await status('half', 'failed');
  expect(() => readText('half', 'facts.md')).toThrow('ENOENT');
  await expect.poll(() => JSON.stringify(told)).toContain('没有写完');
});

test('a run that was killed in its second step goes on there after the restart', async () => {
  await makeProject({ id: 'tea' });
  putFile('tea', 'assets/documents/prices.pdf');
  // Nobody can approve the call: the agent learns it and goes on.
  says('writer', { toolCalls: [{ name: 'pay', arguments: {} }] }, { text: 'Facts.' });
  const plan = article('tea', 'facts', 'text');
  let hangs = false;
  // Keeps the second step waiting for good, and tells through `hangs` that it has been reached.
  // Only then is the first step surely done, and the restart hits the run between the two.
  says('writer', () => {
    hangs = true;
    return new Promise<never>(() => {}) as never;
  });
  // Not awaited, as the restart comes while the run is still busy. The catch keeps a late
  // rejection from counting as unhandled.
  void ask('workflow:create', plan).catch(() => {});
  await until(() => hangs, 'the second step is at work');
  expect(indexed('tea')).toEqual(['running']);
  await restart();
  expect(indexed('tea')).toEqual(['suspended']);
  // The plan has two steps, and 'facts' is the one noted as done. The resumed run skips what is in
  // `completedSteps` and begins with 'text'.
  const [run] = await runsOf('tea');
  expect(run).toMatchObject({ status: 'suspended', stepCount: 2, completedSteps: 1 });

  // Whoever writes the second step has what came of the first, and knows what the user has brought.
  doubles.gateway.chat.reply({ model: 'writer', last: /prices\.pdf[\s\S]*Facts\./ }, { text: 'The text.' });
  expect(await ask('workflow:resume', run!.id)).toEqual({ success: true });
  await status('tea', 'completed');
  // The first document holds its text once. Had 'facts' been done again, a second text would have
  // been asked for, and it would stand behind the first.
  expect([readText('tea', 'facts.md'), readText('tea', 'text.md')]).toEqual(['Facts.', 'The text.']);
  expect(await askTwo('workflow:getStepOutput', 'tea', 'text')).toMatchObject({ success: true });
  // The file does exist, so the refusal below comes from the path that leads out of the project
  // and not from a file that isn't there.
  putFile('other', 'secret.md');
  expect(await askTwo('workflow:getStepOutput', 'tea', '../other/secret')).toMatchObject({ success: false });
  await makeProject({ id: 'series', activeEpisodeId: 'ep-002' }, 2);
  // A step's document may lie with the open episode or at the root of the series, and both are
  // found by the bare step id: 'episodes/ep-002/script.md' is asked for as 'script'.
  for (const path of ['episodes/ep-002/script.md', 'facts.md']) {
    putFile('series', path, path);
    const stepId = basename(path, '.md');
    expect(await askTwo('workflow:getStepOutput', 'series', stepId)).toMatchObject({ content: path });
  }
  expect(paid).toEqual([]);
  // Polled, because the index may follow a little after the status that the runs report.
  await expect.poll(() => indexed('tea')).toEqual(['completed']);
});

test('a film is made from what could be ordered, and everybody learns what could not', async () => {
  const speech = node('speech', 'aiAudio', { prompt: 'Hello', model: 'voice-1', voice: 'Cherry' });
  const film = node('film', 'aiVideo', { prompt: 'A walk', model: 'film-1', width: 1280, height: 720 });
  // Its order never left, and no tool of an agent orders the other.
  const lost = picture('lost', { status: 'generating' });
  const talk = node('talk', 'digitalHuman', { width: 1280, height: 720 });
  // Both edges end at `talk`, so it needs the picture and the speech before it can be made.
  const links = ['face', 'speech'].map((source) => ({ id: source, source, target: 'talk' }));
  await canvasProject('films', [picture('face'), speech, film, lost, talk], links);
  doubles.gateway.tasks.script({ model: 'film-1' }, pollAnswer({ status: 'failed', error: 'too dark' }));
  says('asset-generator', orderDue('films'));
  says('video-editor', { text: 'Cut.' });

  // Both are started in the same breath, so the second is refused only if the first has claimed
  // the project before either of them waits for something slow.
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
  // Compares the complete list of jobs, so a case put before this one that makes a film would
  // break it. Pictures and speech are made without such a job, which is why neither `face` nor
  // `speech` shows up.
  expect(doubles.gateway.tasks.jobs.map(({ body }) => body.model)).toEqual(['film-1', 'infinitalk']);
  const [editor] = doubles.gateway.seen({ body: { model: 'video-editor' } });
  expect(JSON.stringify(editor!.json)).toContain('- film: too dark');
  const messages = await chat.sessions.getHistory('films', 'assets');
  // The line about the film has to come last and after some other text. Nothing but `film` may be
  // listed behind it, as the rest was made in the end.
  expect(messages[0]?.content).toMatch(/\S+\s+- film: too dark$/);
  expect(readText('films', 'zeravuraru-edit.md')).toBe('Cut.');
});

test('an agent that leaves nodes out hears of them once more, and the user of what still lacks', async () => {
  await canvasProject('left', [picture('one'), picture('two'), picture('three')]);
  const order = (nodeId: string) => ({ toolCalls: [{ name: 'generate_image', arguments: { nodeId } }] });
  // Two rounds: the agent orders one picture and closes, is asked again, orders the second and
  // closes again. There is no third round, so `three` stays idle and is named in the chat.
  says('asset-generator', order('one'), { text: 'Done.' }, order('two'), { text: 'Done now.' });
  says('video-editor', { text: 'Cut.' });
  expect(await generate('left')).toMatchObject({ success: true });
  await status('left', 'completed');
  const states = Object.values(nodesOf('left')).map(({ status }) => status);
  expect(states).toEqual(['done', 'done', 'idle']);
  const [message] = await chat.sessions.getHistory('left', 'assets');
  expect(message?.content).toContain('- three: 没有下单');
});

test('a presenter whose voice is to be made again waits for it, and is paid for once', async () => {
  const file = (name: string) => `asset://voices/${name}`;
  const [face, sample, spoken] = [file('images/face.png'), file('audio/sample.wav'), file('audio/voice.wav')];
  const human = { sourceImageUrl: face, sourceAudioPath: spoken, resultVideoUrl: file('videos/talk.mp4') };
  // The prompt is 'Bye', but the stored voice was made from 'Hello', so it is out of date although
  // its status is done. The presenter below was made from that old voice and has to follow it.
  const clone = {
    prompt: 'Bye',
    model: 'indextts2',
    audioSource: 'manual',
    sourceAudioPath: sample,
    resultAudioPath: spoken,
  };
  const nodes = [
    node('talk', 'digitalHuman', { ...human, status: 'done', madeFrom: { pictures: [face, spoken] } }),
    node('voice', 'aiVoiceClone', { ...clone, status: 'done', madeFrom: { words: 'Hello' } }),
  ];
  await canvasProject('voices', nodes, [{ id: 'e', source: 'voice', target: 'talk' }]);
  putFile('voices', 'assets/images/face.png', await paint('64x96'));
  for (const name of ['sample', 'voice']) putFile('voices', `assets/audio/${name}.wav`, tone(8));
  // No reply is queued for the asset generator, so the run has to make both nodes without asking
  // it.
  says('video-editor', { text: 'Cut.' });
  const before = doubles.gateway.tasks.jobs.length;
  expect(await generate('voices')).toMatchObject({ success: true });
  await status('voices', 'completed');
  const models = doubles.gateway.tasks.jobs.slice(before).map(({ body }) => body.model);
  // The order matters as much as the number: the voice comes first, and the presenter is made a
  // single time from the new one, not once from the old and again from the new.
  expect(models).toEqual(['indextts2', 'infinitalk']);
});

test('a run makes what was open at its start, each node once, whatever its agent orders', async () => {
  const made = picture('made', { status: 'done', resultImageUrl: 'a.png' });
  await canvasProject('more', [picture('one'), picture('two'), made]);
  const paints = () => doubles.gateway.seen({ path: '/v1/images/generations' }).length;
  const before = paints();
  const order = (args: object) => ({ name: 'generate_image', arguments: args });
  // Changes the canvas while the run is at work: `added` and `song` are new, and so not part of
  // what was open at the start. The four orders are for an open picture, a finished one, a new one
  // and for no node at all.
  says('asset-generator', () => {
    const song = node('song', 'aiMusic', { caption: 'Piano', lyrics: 'La', duration: 10 });
    const nodes = [...storedNodes('more'), picture('added'), song];
    putFile('more', 'canvas.json', JSON.stringify({ nodes, edges: [] }));
    const ids = ['one', 'made', 'added'];
    return { toolCalls: [...ids.map((nodeId) => order({ nodeId })), order({ prompt: 'A fox' })] };
  });
  // Waits until `one` is finished before ordering it again. Otherwise the second order would meet
  // a picture still being made, which is another case.
  doubles.gateway.chat.reply({ model: 'asset-generator' }, async () => {
    await expect.poll(() => nodesOf('more').one).toMatchObject({ status: 'done' });
    // Whoever reads a canvas with a new picture may want it once more.
    return { toolCalls: [order({ nodeId: 'one' })] };
  });
  says('asset-generator', { text: 'Ordered.' }, { toolCalls: [order({ nodeId: 'two' })] });
  says('video-editor', { text: 'Cut.' });
  await generate('more');
  await status('more', 'completed');
  // Just `one` and `two` reach the picture service, out of six orders.
  expect(paints() - before).toBe(2);
  expect(nodesOf('more')).toMatchObject({ added: { status: 'idle' }, song: { status: 'idle' } });
  const asked = doubles.gateway
    .seen({ body: 'projectId: more' })
    .filter(({ body }) => body.includes('"model":"asset-generator"'));
  // Once all is ordered, nobody pays for a last word.
  expect(asked).toHaveLength(4);
  const last = asked.at(-1);
  // The four refusals are those for `made`, for `added`, for the fox without a node, and for the
  // second order of `one`. The last request carries the whole talk, so they can be counted there.
  expect(last!.body.toString().match(/Not ordered: /g)).toHaveLength(4);
});

test('somebody who would speak old words is not made, and the user learns what comes first', async () => {
  // No edge joins the two nodes. What ties `talk` to `dialogue` is the file: the audio that the
  // one speaks is the result of the other, and that was made from '[s1] Old' while the script now
  // says '[s1] New'.
  const face = { sourceImageUrl: 'asset://waits/a.png', sourceAudioPath: 'asset://waits/b.wav' };
  const dialogue = { scriptText: '[s1] New', resultAudioPath: face.sourceAudioPath, status: 'done' };
  await canvasProject('waits', [
    node('talk', 'digitalHuman', face),
    node('dialogue', 'aiMultiDialogue', { ...dialogue, madeFrom: { words: '[s1] Old' } }),
  ]);
  // Nobody is asked, and paid, for a run that would make nothing.
  const error = expect.stringContaining('“talk”：要等“dialogue”先做好');
  expect(await generate('waits')).toEqual({ success: false, error });
  expect(await runsOf('waits')).toEqual([]);
  // Its own button makes a cover, and without anything else there is nothing to cut.
  await canvasProject('bare', [node('board', 'storyboard', { shots: [{ id: 's1' }] }), picture('cover')]);
  expect(await generate('bare')).toEqual({
    success: false,
    error: expect.stringContaining('没有素材可以生成'),
  });
});

/** A film of one shot, that is cut. */
async function cutProject(id: string, nodes: CanvasNode[] = []) {
  // The film is finished, and the edge from `shot-s1` ties it to the one shot of the board. A node
  // without such an edge is not part of the film.
  const film = { prompt: 'A walk', model: 'film-1', width: 2, height: 2, status: 'done' };
  const shots = [{ id: 's1', description: 'A walk' }];
  const made = node('film', 'aiVideo', { ...film, resultVideoUrl: `asset://${id}/videos/film.mp4` });
  const edges = [{ id: 'e', source: 'board', sourceHandle: 'shot-s1', target: 'film' }];
  await canvasProject(id, [node('board', 'storyboard', { shots }), made, ...nodes], edges);
  const page = '<div data-composition-id="a" data-duration="1" data-width="2" data-height="2"></div>';
  // Sets the page's time to one second after the epoch. The film's file is written after that with
  // the present time, so the page counts as older than what it shows. The order of the two writes
  // doesn't matter, only the times.
  utimesSync(putFile(id, 'index.html', page), 1, 1);
  putFile(id, 'assets/videos/film.mp4');
}

test.each([
  ['rustle', 'is behind'],
  ['whisper', 'was never cut'],
])(
  'what is new on a canvas gets into the film, though %s fails at each press, when it %s',
  async (id, film) => {
    // The id is also the prompt, so the requests of the two rows can be told apart by their
    // bodies.
    await cutProject(id, [node(id, 'aiVideo', { prompt: id, model: 'film-9', width: 2, height: 2 })]);
    const page = readText(id, 'index.html');
    if (film === 'was never cut') putFile(id, 'index.html', '<p>Default composition is ready</p>');
    // Writes back the page that was read above. In the row 'is behind' this leaves its text as it
    // was and moves on only its time, so the editor counts as having changed nothing. In the other
    // row it replaces the default page, which is a change.
    const cut = () => {
      putFile(id, 'index.html', page);
      return { text: 'Cut.' };
    };
    const order = { path: '/v1/video/generations', body: id };
    // Two refusals are enough for the single press that orders: one for the node's own model and
    // one for that of the settings.
    const unknown = { status: 400, json: { error: { message: 'unknown model' } }, times: 2 };
    doubles.gateway.answer(order, unknown);
    says('asset-generator', orderDue(id));
    // Who changes nothing is asked once more.
    says('video-editor', cut, ...(film === 'is behind' ? [cut] : []));
    expect(await generate(id)).toMatchObject({ success: true });
    await status(id, 'completed');
    const [message] = await chat.sessions.getHistory(id, 'assets');
    expect(message?.content).toContain(`- ${id}: `);
    // The next press doesn't order it again, and has nothing else to do.
    const answer = await generate(id);
    expect(answer).toEqual({ success: false, error: expect.stringContaining(`“${id}”：服务不接受它`) });
    // Once from its own model, once from that of the settings.
    expect(doubles.gateway.seen(order)).toHaveLength(2);
  },
);

test('pictures that no shot leads to are neither made nor missed when a film is only to be cut', async () => {
  await cutProject('covers', [picture('cover'), picture('title')]);
  says('video-editor', { text: 'Cut.' }, { text: 'Cut.' });
  expect(await generate('covers')).toMatchObject({ success: true });
  await status('covers', 'completed');
  expect(nodesOf('covers')).toMatchObject({ cover: { status: 'idle' }, title: { status: 'idle' } });
  // There is a message in the chat, but it names no node. The two idle pictures are not reported
  // as lacking.
  expect(await chat.sessions.getHistory('covers', 'assets')).toMatchObject([{ content: '' }]);
});

test('a picture that is made again takes its film along in the same run', async () => {
  const face = 'asset://anew/images/face.png';
  // A film notes the pictures it was made from as path and maker, here the face followed by
  // '#old'. When the face is made again its `madeBy` changes while the path stays, and that alone
  // shows that the film is behind.
  const film = { prompt: 'A smile', model: 'film-1', width: 1280, height: 720, sourceImageUrls: [face] };
  await canvasProject('anew', [
    picture('face', { resultImageUrl: face, madeFrom: { words: 'face' }, madeBy: 'old' }),
    node('film', 'aiVideo', {
      ...{ ...film, status: 'done', resultVideoUrl: 'asset://anew/videos/film.mp4' },
      madeFrom: { words: 'A smile', pictures: [`${face}#old`] },
    }),
  ]);
  putFile('anew', 'assets/images/face.png', await paint('64x96'));
  const order = (name: string, nodeId: string) => ({ toolCalls: [{ name, arguments: { nodeId } }] });
  // It goes on, though nothing looks open while the picture is being made.
  says('asset-generator', order('generate_image', 'face'), order('generate_video', 'film'));
  says('video-editor', { text: 'Cut.' });
  await generate('anew');
  await status('anew', 'completed');
  const { face: made, film: filmed } = nodesOf('anew');
  // Compares with the maker that the new picture has now, so a film made from the old picture
  // would fail here even though the path is the same.
  expect(filmed!.madeFrom).toMatchObject({ pictures: [`${face}#${made!.madeBy}`] });
});

test('the agents of a run have the tools that a server announces meanwhile', async () => {
  await canvasProject('announced', [picture('one'), picture('two')]);
  const tools: McpAvailableTool[] = [];
  // The list is copied at each call. Whoever kept the first answer would therefore not see the
  // tool that is pushed later, and has to ask again.
  const spies = [
    vi.spyOn(mcpServerManager, 'getKnownTools').mockImplementation(() => [...tools]),
    vi.spyOn(mcpServerManager, 'getServerStatus').mockReturnValue('connected'),
  ];
  // The tool turns up while the first request is being answered. That request can't have offered
  // it, and the one after it has to.
  says('asset-generator', () => {
    tools.push({ serverName: 'notes', name: 'look', description: '', inputSchema: { type: 'object' } });
    return { toolCalls: [{ name: 'generate_image', arguments: { nodeId: 'one' } }] };
  });
  says('asset-generator', orderDue('announced'));
  says('video-editor', { text: 'Cut.' });
  await generate('announced');
  await status('announced', 'completed');
  // Earlier cases have asked the same model, so the last two requests are the ones that belong to
  // this run.
  const requests = doubles.gateway.seen({ body: { model: 'asset-generator' } }).slice(-2);
  const offers = requests.map(({ json }) => JSON.stringify(json).includes('"mcp_notes_look"'));
  expect(offers).toEqual([false, true]);
  for (const spy of spies) spy.mockRestore();
});

test('what the user adds to a canvas, or changes there, stops nothing', async () => {
  await canvasProject('unfilled', [picture('one'), node('tune', 'aiMusic', { caption: 'Piano' })]);
  await canvasProject('changed', [picture('one'), node('film', 'aiVideo', { width: 853, height: 480 })]);
  await canvasProject('broken', []);
  putFile('broken', 'canvas.json', '{');
  const obstacleOf = (projectId: string) => findCanvasObstacle({ scope: 'single', projectId });
  // Asks for the obstacle directly, without a run. Music without lyrics and a film without a
  // prompt or with an odd width are no obstacles to the rest of the canvas. A file that isn't JSON
  // is one, as the next check shows.
  expect([await obstacleOf('unfilled'), await obstacleOf('changed')]).toEqual([undefined, undefined]);
  // The rules are worded for agents.
  expect(await obstacleOf('broken')).toBe(
    'canvas.json 已损坏，读不出来。在对话里说“修复画布”，修好后再试一次。',
  );
});

test('an editor that only says so has cut nothing, and the run can be started again', async () => {
  await canvasProject('uncut', [picture('made', { status: 'done', resultImageUrl: 'a.png' })]);
  putFile('uncut', 'index.html', '<p>Default composition is ready</p>');
  // Nothing is open, so nobody is asked to order it.
  says('video-editor', { text: '剪好了。' });
  expect(await generate('uncut')).toMatchObject({ success: true });
  await status('uncut', 'failed');
  expect((await runsOf('uncut'))[0]?.errors?.join()).toContain('没有剪出影片');
});

test('an editor that leaves a film behind its canvas is asked once more', async () => {
  const film = { prompt: 'A walk', width: 1280, height: 720, status: 'done' };
  await canvasProject('late', [
    node('film', 'aiVideo', { ...film, resultVideoUrl: 'asset://late/videos/film.mp4' }),
  ]);
  const page = '<div data-composition-id="a" data-duration="1" data-width="2" data-height="2"></div>';
  utimesSync(putFile('late', 'index.html', page), 1, 1);
  putFile('late', 'assets/videos/film.mp4');
  // Neither reply touches the page. The run completes all the same, because there is a real cut,
  // only an older one. The document then holds the second answer and not the first.
  says('video-editor', { text: 'All is well.' }, { text: 'It need not be seen.' });
  await generate('late');
  await status('late', 'completed');
  expect(readText('late', 'zeravuraru-edit.md')).toBe('It need not be seen.');
  // This `told` hides the one that collects events: here it is the first request that mentions the
  // film. The node is 1280 by 720 and the page 2 by 2, and the editor is told of the difference.
  const [told] = doubles.gateway.seen({ body: 'asset://late/videos/film.mp4' });
  expect(told?.body.toString()).toContain('the film page is still 2×2');
  // It need not read it first.
  expect(told?.body.toString()).toContain('data-composition-id');
});

test('when every job failed the run fails, and a resumed one orders only what is missing', async () => {
  const series = await makeProject({ id: 'again', seriesMode: 'multi', activeEpisodeId: 'ep-002' }, 2);
  const canvas = 'episodes/ep-002/canvas.json';
  const made = picture('made', { status: 'done', resultImageUrl: 'a.png' });
  putFile('again', canvas, JSON.stringify({ nodes: [made, picture('red'), picture('blue')], edges: [] }));
  // Gives the prompts and not just their number, so that it shows which pictures were asked for
  // again.
  const paints = () =>
    doubles.gateway
      .seen({ path: '/v1/images/generations' })
      .map(({ json }) => (json as { prompt: string }).prompt);
  const before = paints().length;
  const refusal = { status: 402, json: { error: { message: 'no credit' } } };
  // One refusal for each of the two pictures. As nothing at all was made in this attempt, the run
  // fails; with one success it would have completed and named the rest.
  doubles.gateway.fail({ body: { prompt: 'red' } }, refusal);
  doubles.gateway.fail({ body: { prompt: 'blue' } }, refusal);
  says('asset-generator', orderDue('again', canvas));
  const started = await generate('again');
  await status('again', 'failed');
  const messages = await chat.sessions.getHistory('again', 'assets');
  expect(messages[0]?.parts?.at(-1)).toMatchObject({
    type: 'error',
    content: expect.stringContaining('- red: '),
  });

  // The run stays with its episode, whichever the user looks at.
  await makeProject({ ...series, activeEpisodeId: 'ep-001' });
  doubles.gateway.fail({ body: { prompt: 'blue' } }, refusal);
  says('asset-generator', orderDue('again', canvas));
  says('video-editor', { text: 'Cut.' });
  expect(await ask('workflow:resume', started.success ? started.runId : '')).toEqual({ success: true });
  await status('again', 'completed');
  // `red` and `blue` are each ordered once before the failure and once after the resumption.
  // `made` is missing from the list, because it was finished from the start.
  expect(paints().slice(before).sort()).toEqual(['blue', 'blue', 'red', 'red']);
  // Each of the two attempts gives three entries: at work, at rest, and then its outcome. The
  // project is at rest by the time the outcome is told.
  await expect
    .poll(() => heard.flatMap(([projectId, news]) => (projectId === 'again' ? news : [])))
    .toEqual(['at work', 'at rest', 'failed', 'at work', 'at rest', 'completed']);
  expect(nodesOf('again', canvas)).toMatchObject({ red: { status: 'done' }, blue: { status: 'error' } });
  // Its agents look for the files from the project's root.
  const asked = doubles.gateway.seen({ body: 'projectId: again' });
  // A set of the single value true means that each request named the folder. It also fails when
  // there was no request, since an empty set is something else.
  const isTold = new Set(asked.map(({ body }) => body.includes('lie in episodes/ep-002/')));
  expect(isTold).toEqual(new Set([true]));
});

test('a run without any model does not begin, and says so once', async () => {
  await canvasProject('bare', [picture('one', { model: '' }), picture('two', { model: '' })]);
  const error = expect.stringContaining('“one”和“two”：没有可用的模型。请在设置里选一个');
  // Both nodes share one reason, and the answer joins them in one sentence instead of repeating
  // it.
  expect(await generate('bare')).toEqual({ success: false, error });
});

test('a run works on the episode it was started for, whatever is open, and another one beside it', async () => {
  await makeProject({ id: 'pair', activeEpisodeId: 'ep-002' }, 2);
  const talk = { projectId: 'pair', stageId: 'topic' };
  const canvasOf = (episodeId: string) => `episodes/${episodeId}/canvas.json`;
  const canvas = JSON.stringify({
    nodes: [picture('face', { prompt: 'A face'.padEnd(700, '.') })],
    edges: [],
  });
  for (const id of ['ep-001', 'ep-002']) {
    putFile('pair', canvasOf(id), canvas);
    const message = `Delete the last shot of ${id}`;
    chat.sessions.addUserMessage({ ...talk, userMessageId: id, message, episodeId: id });
  }
  const { opened, open: letGo } = gate();
  // Holds back the reply for the first episode until the gate opens, so that its run is surely at
  // work while the second episode goes through from start to end.
  const held = async () => {
    await opened;
    return orderDue('pair', canvasOf('ep-001'))();
  };
  doubles.gateway.chat.reply({ model: 'asset-generator' }, held);
  expect(await generate('pair', 'ep-001')).toMatchObject({ success: true });
  // The first run must have asked before the next replies are queued. Otherwise it could not be
  // told which of the two runs takes the held one.
  await doubles.gateway.waitFor({ body: 'lie in episodes/ep-001/' });
  expect(await generate('pair', 'ep-001')).toEqual({ success: false, error: '资产生成工作流已在运行中' });
  expect(await generate('pair', 'ep-009')).toMatchObject({ success: false });

  says('asset-generator', { text: 'Nothing to do.' });
  says('video-editor', { text: 'Cut two.' });
  // No episode is given, so the run takes ep-002, which is open. It isn't held up by the run of
  // ep-001, as a run blocks its own episode and not the whole series.
  expect(await generate('pair')).toMatchObject({ success: true });
  const runOf = async (episodeId: string) =>
    (await runsOf('pair')).find(({ plan }) => plan.episodeId === episodeId)?.status;
  await expect.poll(() => runOf('ep-002')).toBe('completed');
  expect(nodesOf('pair', canvasOf('ep-002')).face).toMatchObject({ status: 'idle' });

  // Queued only after the second run is done, which would otherwise have been able to take this
  // text for its own cut.
  says('video-editor', { text: 'Cut one.' });
  letGo();
  await expect.poll(() => runOf('ep-001')).toBe('completed');
  expect(nodesOf('pair', canvasOf('ep-001')).face).toMatchObject({ status: 'done' });
  expect(nodesOf('pair', canvasOf('ep-002')).face).toMatchObject({ status: 'idle' });
  const cuts = ['ep-001', 'ep-002'].map((id) => readText('pair', `episodes/${id}/zeravuraru-edit.md`));
  expect(cuts).toEqual(['Cut one.', 'Cut two.']);
  // To the editor of one episode, wishes for the other are done.
  const [told] = doubles.gateway.seen({ body: 'last shot of ep-001' });
  // The body is JSON, where line breaks are escaped, so `.*` reaches over the whole message. The
  // wish for ep-002 has to stand under what is done, and the one for ep-001 under what was asked
  // for.
  expect(told?.body.toString()).toMatch(
    /Done already.*last shot of ep-001.*asked for in the talk.*last shot of ep-002/,
  );
});

test('jobs outlive a suspension and a kill without a second order, and end when their run is cancelled', async () => {
  const film = { prompt: 'A walk', model: 'film-1', width: 1280, height: 720 };
  await canvasProject('long', [node('film', 'aiVideo', film)]);
  // The job reports that it is running and doesn't finish, so it is still there after the
  // suspension and the restart.
  doubles.gateway.tasks.script({ model: 'film-1' }, pollAnswer({ status: 'running' }));
  const before = doubles.gateway.tasks.jobs.length;
  const isUnderWay = () =>
    expect
      .poll(() => askTwo('chat:resumeWorkflowStreams', 'long', 'topic'))
      .toMatchObject({ runs: [{ activeStepId: 'generate-assets' }] });
  says('asset-generator', orderDue('long'));
  const started = await generate('long');
  const runId = started.success ? started.runId : '';
  await isUnderWay();
  await expect.poll(() => doubles.gateway.tasks.jobs.length).toBe(before + 1);
  expect(await ask('workflow:suspend', runId)).toEqual({ success: true });
  await status('long', 'suspended');
  // A suspended run still holds its project: a new one would order the film a second time.
  expect(await generate('long')).toMatchObject({ success: false });

  expect(await ask('workflow:resume', runId)).toEqual({ success: true });
  await isUnderWay();
  await restart();
  expect(await ask('workflow:resume', runId)).toEqual({ success: true });
  await isUnderWay();

  expect(await ask('workflow:cancel', runId)).toEqual({ success: true });
  await expect.poll(() => nodesOf('long').film).toMatchObject({ status: 'error', errorMessage: '已取消' });
  expect(taskQueueService.getQueue({ runId })).toMatchObject([{ status: 'cancelled' }]);
  expect(await runsOf('long')).toMatchObject([{ status: 'canceled' }]);
  expect(await chat.sessions.getHistory('long', 'assets')).toEqual([]);
  expect(await ask('workflow:resume', runId)).toMatchObject({ success: false });
  // Still a single order, after two resumptions and a restart. A resumed run waits for the job it
  // finds and doesn't pay for another one.
  expect(doubles.gateway.tasks.jobs.length).toBe(before + 1);
});

test('a run that goes on while a job ends is cut with what that job has made', async () => {
  await canvasProject('late', [picture('dusk')]);
  const painted = gate();
  const image = { b64_json: (await paint()).toString('base64') };
  doubles.gateway.answer({ body: { prompt: 'dusk' } }, { delay: painted.opened, json: { data: [image] } });
  says('asset-generator', orderDue('late'));
  const started = await generate('late');
  const runId = started.success ? started.runId : '';
  // The suspension has to come while the picture is being painted: the order is out, and its
  // answer is held by the gate.
  await doubles.gateway.waitFor({ body: { prompt: 'dusk' } });
  await ask('workflow:suspend', runId);
  await status('late', 'suspended');

  // The job ends just after the run has looked for such ends, and its result has to wait for others who write.
  const written = gate();
  // Arranges the narrow moment. The canvas lock is taken, the picture is let go, and the queue
  // marks its job as completed, but the result can't get onto the canvas for another 500 ms. The
  // lock is not awaited, because it is released only by the timer set at the end of this function.
  const untilTold = vi.spyOn(taskQueueService, 'untilTold').mockImplementationOnce(async () => {
    void withCanvasLock('late', () => written.opened);
    painted.open();
    await expect.poll(() => taskQueueService.getQueue({ runId, status: 'completed' })).toHaveLength(1);
    setTimeout(written.open, 500);
  });
  let cutFrom: unknown;
  says('video-editor', () => {
    // Notes the picture's state at the moment when the editor is asked. Looking after the run
    // would prove nothing, as the result would have arrived by then anyway.
    cutFrom = nodesOf('late').dusk;
    return { text: 'Cut.' };
  });
  await ask('workflow:resume', runId);
  await status('late', 'completed');
  untilTold.mockRestore();
  expect(cutFrom).toMatchObject({ status: 'done' });
});

test('an order counts as paid for from the moment that there is a job, and not before', async () => {
  await canvasProject('killed', [picture('dusk')]);
  const place = { projectId: 'killed', nodeId: 'dusk' };
  // Fails in place of storing the job, and looks at the node just before. If one of these
  // expectations fails, its message is not 'stuck' and the check on the rejection below fails too.
  const storing = vi.spyOn(taskQueueService, 'enqueueDurable').mockImplementationOnce(async () => {
    // Were the program killed now, this would stay.
    expect(nodesOf('killed').dusk).toMatchObject({ status: 'generating' });
    expect(nodesOf('killed').dusk).not.toHaveProperty('orderedFrom');
    throw new Error('stuck');
  });
  await expect(orderForNode(place)).rejects.toThrow('stuck');
  storing.mockRestore();
  // Without a job the order is taken back, so the node can be ordered again and isn't left waiting
  // for something that nobody makes.
  expect(nodesOf('killed').dusk).toMatchObject({ status: 'idle' });

  const painted = gate();
  const image = { b64_json: (await paint()).toString('base64') };
  doubles.gateway.answer({ body: { prompt: 'dusk' } }, { delay: painted.opened, json: { data: [image] } });
  await orderForNode(place);
  // `orderedFrom` appears once the job exists and keeps what it was ordered with. After the job is
  // done the same words are found in `madeFrom`.
  expect(nodesOf('killed').dusk).toMatchObject({ status: 'generating', orderedFrom: { words: 'dusk' } });
  painted.open();
  await expect
    .poll(() => nodesOf('killed').dusk)
    .toMatchObject({ status: 'done', madeFrom: { words: 'dusk' } });
});

test('what still waits when a run is stopped is not made, and is ordered again when it goes on', async () => {
  const film = (id: string, data: object = {}) =>
    node(id, 'aiVideo', { prompt: 'A wait', model: 'film-1', width: 1280, height: 720, ...data });
  const older = { status: 'done', resultVideoUrl: 'asset://stopped/old.mp4', madeFrom: { words: 'Old' } };
  const failed = { status: 'error', errorMessage: 'Too dark' };
  // Three states, twice each: plain, finished with an older film, and failed. With three jobs at
  // the service and three waiting, the held-back ones can show that their former state comes back.
  const films = [
    film('a'),
    film('b', older),
    film('c', failed),
    film('d'),
    film('e', older),
    film('f', failed),
  ];
  await canvasProject('stopped', films);
  for (const _ of films) {
    doubles.gateway.tasks.script({ prompt: 'A wait' }, pollAnswer({ status: 'running' }));
  }
  const { jobs } = doubles.gateway.tasks;
  const before = jobs.length;
  const orderAll = {
    toolCalls: films.map(({ id }) => ({ name: 'generate_video', arguments: { nodeId: id } })),
  };
  says('asset-generator', orderAll);
  const started = await generate('stopped');
  const runId = started.success ? started.runId : '';
  await expect.poll(() => taskQueueService.getQueue({ runId })).toHaveLength(6);
  // Six jobs are queued, but just three get to the service at a time. The other three cost nothing
  // yet, and it is these that a stop must drop.
  await expect.poll(() => jobs.length - before).toBe(3);
  says('asset-generator', orderAll);
  // Whoever goes on at once gets all the same.
  await Promise.all([ask('workflow:suspend', runId), ask('workflow:resume', runId)]);
  await expect.poll(() => taskQueueService.getQueue({ runId, status: 'queued' })).toHaveLength(3);
  const isMade = (id: string) => taskQueueService.getQueue({ runId, nodeId: id }).length > 0;
  // Splits the films by whether they still have a job. Those that have one stay in the making, and
  // the others must have their old status, film or error back. `objectContaining` allows for
  // further fields.
  const expectHeld = () =>
    vi.waitFor(() => {
      const nodes = storedNodes('stopped');
      for (const [at, { id, data }] of films.entries()) {
        if (isMade(id)) expect(nodes[at]!.data.status).toBe('generating');
        else expect(nodes[at]!.data).toEqual(expect.objectContaining(data));
      }
      expect(taskQueueService.getQueue({ runId })).toHaveLength(3);
    });
  await ask('workflow:suspend', runId);
  await expectHeld();

  // Whoever quits to stop the spending finds it stopped.
  says('asset-generator', orderAll);
  await ask('workflow:resume', runId);
  await expect.poll(() => taskQueueService.getQueue({ runId, status: 'queued' })).toHaveLength(3);
  // Closes and reopens with three jobs waiting. They must be dropped as in a suspension, while the
  // three at the service are kept.
  await restart();
  await expectHeld();
  await status('stopped', 'suspended');
  expect(jobs.length - before).toBe(3);
  await ask('workflow:cancel', runId);
});

test('what a service refuses for now, after its run was stopped, is not ordered later', async () => {
  const film = { prompt: 'A rush', model: 'film-1', width: 1280, height: 720 };
  await canvasProject('rush', [node('film', 'aiVideo', film)]);
  const ordered = { path: '/v1/video/generations', body: { prompt: 'A rush' } };
  const full = { status: 429, json: { error: { message: 'Too many requests' } } };
  // Too many requests is a refusal for the time being, after which a job would normally be tried
  // again. There are more such answers than needed, so a repeated order would still be refused and
  // not make a film.
  doubles.gateway.answer(ordered, full, full, full, full);
  says('asset-generator', orderDue('rush'));
  const started = await generate('rush');
  const runId = started.success ? started.runId : '';
  await doubles.gateway.waitFor(ordered);
  await ask('workflow:suspend', runId);
  // Directly after the stop the job is still there, as its request is under way. It goes once the
  // refusal has come in, and the node is idle again.
  expect(taskQueueService.getQueue({ runId })).toHaveLength(1);
  await expect.poll(() => taskQueueService.getQueue({ runId })).toEqual([]);
  await expect.poll(() => nodesOf('rush').film).toMatchObject({ status: 'idle' });
  await ask('workflow:cancel', runId);
  taskQueueService.endRests();
});

test('a stop from elsewhere pauses the runs of all episodes, and those of a dropped episode end', async () => {
  await makeProject({ id: 'drama', activeEpisodeId: 'ep-001' }, 3);
  const film = node('film', 'aiVideo', { prompt: 'A pause', model: 'film-1', width: 1280, height: 720 });
  const episodes = ['ep-001', 'ep-002', 'ep-003'];
  for (const id of episodes) {
    putFile('drama', `episodes/${id}/canvas.json`, JSON.stringify({ nodes: [film], edges: [] }));
    doubles.gateway.tasks.script({ prompt: 'A pause' }, pollAnswer({ status: 'running' }));
    says('asset-generator', orderDue('drama', `episodes/${id}/canvas.json`));
    await generate('drama', id);
    // Waits for this episode's job before the next run starts, so that each queued reply goes to
    // the run of its own episode. The last digit gives the number expected: 2 jobs after 'ep-002'.
    await expect
      .poll(() => taskQueueService.getQueue({ projectId: 'drama' }))
      .toHaveLength(Number(id.at(-1)));
  }
  const states = async () =>
    Object.fromEntries((await runsOf('drama')).map(({ plan, status }) => [plan.episodeId, status]));
  // With a list of episodes only their runs end, and the other two go on.
  await runs.endProject('drama', ['ep-003']);
  expect(await states()).toEqual({ 'ep-001': 'running', 'ep-002': 'running', 'ep-003': 'canceled' });
  told = [];
  expect(await runs.suspendProject('drama')).toBe(true);
  expect(await states()).toEqual({ 'ep-001': 'suspended', 'ep-002': 'suspended', 'ep-003': 'canceled' });
  // One event for each of the two runs that were paused. The cancelled one is not told of again.
  expect(told.map(({ stepId, status }) => [stepId, status])).toEqual(
    Array(2).fill(['__workflow__', 'suspended']),
  );
  // Answers false when there was nothing left to pause.
  expect(await runs.suspendProject('drama')).toBe(false);
  // Pausing a run leaves its job at the service running, while ending it cancels the job.
  expect(taskQueueService.getQueue({ projectId: 'drama' }).map(({ status }) => status)).toEqual([
    'running',
    'running',
    'cancelled',
  ]);
  await runs.endProject('drama');
});

test('a film whose order had no answer is named by each run, until the user orders it again', async () => {
  const film = node('film', 'aiVideo', { prompt: 'A storm', model: 'film-1', width: 1280, height: 720 });
  await canvasProject('cut', [picture('face'), film]);
  const order = { path: '/v1/video/generations', body: 'A storm' };
  // The connection breaks without an answer, so it is unknown whether the film was accepted and
  // charged. Such an order is not repeated by a run.
  doubles.gateway.answer(order, { reset: true });
  for (const count of [1, 2]) {
    // Then nothing is open any more that an agent may order.
    if (count === 1) says('asset-generator', orderDue('cut'));
    says('video-editor', { text: 'Cut.' });
    await generate('cut');
    await expect
      .poll(async () => (await runsOf('cut')).map((run) => run.status))
      .toEqual(Array(count).fill('completed'));
    const messages = await chat.sessions.getHistory('cut', 'assets');
    // Each run adds one message, and each of them must name the film and mention the charge,
    // though the second run has ordered nothing.
    expect(messages[count - 1]?.content).toMatch(/画布.+\s+- film: .+计费/);
  }
  expect(doubles.gateway.seen(order)).toHaveLength(1);
});

test('nothing is made any more, or paid, for a project that goes away', async () => {
  const film = { prompt: 'A walk', model: 'film-1', width: 1280, height: 720 };
  await canvasProject('gone', [node('film', 'aiVideo', film)]);
  doubles.gateway.tasks.script({ model: 'film-1' }, pollAnswer({ status: 'running' }));
  says('asset-generator', orderDue('gone'));
  const started = await generate('gone');
  const runId = started.success ? started.runId : '';
  await expect.poll(() => taskQueueService.getQueue({ runId })).toHaveLength(1);
  // Without a list of episodes the runs of the whole project end, and their jobs with them.
  await runs.endProject('gone');
  expect(taskQueueService.getQueue({ runId })).toMatchObject([{ status: 'cancelled' }]);
  expect(await runsOf('gone')).toMatchObject([{ status: 'canceled' }]);
});

const commit = { name: 'commit_plan_artifact', arguments: { content: PLAN_TEXTS.researcher } };
// The first row has no prompt, and that is what makes the loop below queue no commit for it. The
// third is turned away because its step id would lead the file out of the project.
test.each([
  [
    'only talked about',
    { stepId: 'research', agentId: 'researcher' },
    'Step "research" (researcher) 未通过 commit_plan_artifact 落盘 research.md',
  ],
  ['committed', { stepId: 'research', agentId: 'researcher', prompt: 'Commit' }, undefined],
  [
    'outside of the project',
    { stepId: '../../out', agentId: 'writer' },
    expect.stringMatching(/^Path traversal/),
  ],
])('a planned document that is %s', async (_, step, error) => {
  const projectId = `plan-${randomUUID()}`;
  await makeProject({ id: projectId });
  if ('prompt' in step) says(step.agentId, { toolCalls: [commit] });
  says(step.agentId, { text: 'Here it is.' });
  // Emptied, so that the event for the whole run that is waited for below can't be that of an
  // earlier row.
  told = [];
  await runs.dispatch({ workflowId: 'video-production-plan', projectId, steps: [step] });
  await expect.poll(() => told.at(-1)).toMatchObject({ stepId: '__workflow__' });
  // In the row that commits, the expected error is undefined: the last event must carry none.
  expect(told.at(-1)!.error).toEqual(error);
});

test('a plan that names an unknown agent begins nothing, and says who there is', async () => {
  const plan = article('films', 'facts');
  plan.steps[0]!.agentId = 'nobody';
  // This project has a run from an earlier case, so the count is compared and not an empty list.
  // The agents are checked before a run is recorded, sooner than the lookup that `runPlannedSteps`
  // does for each step.
  const before = (await runsOf('films')).length;
  await expect(runs.dispatch(plan)).rejects.toThrow('There are: researcher, video-editor.');
  expect(await runsOf('films')).toHaveLength(before);
});

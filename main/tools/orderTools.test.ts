/*
 * Tests the tools that order pictures, films, voices and sounds, from the call to the finished
 * job, against doubles of the outside services. A call queues a task, the task asks the gateway
 * double, and the result lands in the node of the canvas file, where the tests read it. Doubles,
 * login and task queue are started once and shared, so requests are counted by a body of their own
 * or from where the count stood. The order of the tests matters: from the cloud storage test on
 * nobody is logged in.
 */
import { readFileSync } from 'node:fs';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { GENERATE_WORKFLOW } from '../../common/workflow';
import { RequestContext } from '../../platform/agents';
import { ask } from '../../tests/askAsWindow';
import { callTool } from '../../tests/callTool';
import { type Doubles, gate, picture, startDoubles } from '../../tests/doubles';
import { makeProject, plainWorkspaceFiles, putFile, readText } from '../../tests/projects';
import { supabaseAuthService } from '../account';
import { registerCanvasHandlers } from '../canvas';
import { enqueueCanvasVideoTask, registerGenerationTasks } from '../generation';
import { openMemoryDatabase } from '../memory';
import { registerSeriesHandlers } from '../series';
import { taskQueueService } from '../tasks';
import { createGenerateAudioTool } from './generateAudioTool';
import { createGenerateImageTool } from './generateImageTool';
import { createGenerateSfxTool } from './generateSfxTool';
import { createGenerateVideoTool } from './generateVideoTool';
import { createModifyImageTool } from './modifyImageTool';

let doubles: Doubles;
/**
 * Holds what taskQueueService.init returns. It is called first in afterAll, while the doubles
 * still stand.
 */
let stop: () => void;
beforeAll(async () => {
  // Several tests below provoke failures; the spies keep the errors and warnings out of the
  // output.
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  // The user belongs to the doubles, so startDoubles and useHere have to come first. The login
  // gives the early tests the cloud storage through which a picture reaches the gateway as a link.
  await supabaseAuthService.login(doubles.hosted.user.email, doubles.hosted.user.password);
  registerGenerationTasks();
  registerCanvasHandlers();
  stop = await taskQueueService.init(openMemoryDatabase(':memory:'));
});
afterAll(async () => {
  stop();
  await supabaseAuthService.logout();
  await doubles.stop();
});

/**
 * The tools are made once and shared by the tests. What differs from call to call, such as
 * project, episode and run, comes in through the context.
 */
const [image, video, audio, sfx] = [
  createGenerateImageTool(),
  createGenerateVideoTool(),
  createGenerateAudioTool(),
  createGenerateSfxTool(),
];
/**
 * The given data is spread last, so a test can replace the idle status, for example with 'error',
 * to start from a node that has failed before.
 */
const node = (id: string, type: string, data: object) => ({
  id,
  type,
  position: { x: 0, y: 0 },
  data: { label: id, status: 'idle', ...data },
});

/**
 * Sets up a project whose active episode is ep-001 but puts the canvas into ep-002, which the run
 * names. A tool that went by the active episode would not find the nodes. The project has to exist
 * before the canvas is written into it. The run's id is the project's id, which keeps the runs of
 * different tests apart.
 */
async function makeSeries(id: string, nodes: object[], edges: object[] = []) {
  await makeProject({ id, activeEpisodeId: 'ep-001' }, 2);
  const canvas = 'episodes/ep-002/canvas.json';
  putFile(id, canvas, JSON.stringify({ nodes, edges }));
  // Reads the file anew at each call, so it shows what the job has written by then and not what
  // the test put there.
  const dataOf = (nodeId: string) =>
    JSON.parse(readText(id, canvas)).nodes.find((found: { id: string }) => found.id === nodeId).data;
  const step = { workflowId: 'w', workflowRunId: id, workflowStepId: 'generate-assets' };
  const run = { projectId: id, episodeId: 'ep-002', ...step };
  return {
    dataOf,
    run,
    isDone: (nodeId: string) => expect.poll(() => dataOf(nodeId).status).toBe('done'),
  };
}

// The calls say 'Anything' where the nodes hold words of their own, so that a prompt taken from
// the wrong side shows up in the queued task or in the gateway's job.
test("orders fill the nodes of the run's episode, with what the nodes hold", async () => {
  const { dataOf, run, isDone } = await makeSeries(
    'series',
    [
      node('face', 'aiImage', { prompt: 'A face', model: 'picture-1', width: 64, height: 96 }),
      node('film', 'aiVideo', { prompt: 'She smiles', model: 'film-1', duration: 3, width: 90, height: 160 }),
      node('voice', 'aiAudio', { text: 'Hello', model: 'voice-1', voice: 'Cherry' }),
      node('boom', 'aiSfx', { prompt: '门砰地关上', model: 'woosh', duration: 2 }),
    ],
    [{ id: 'e', source: 'face', target: 'film' }],
  );
  const { opened, open } = gate();
  const b64_json = (await picture()).toString('base64');
  const painting = { path: '/v1/images/generations' };
  // The answer with the picture is held by a gate that opens when waitFor has seen the request for
  // it. The waiting is started before the orders and not awaited, as nothing has asked for the
  // picture yet.
  doubles.gateway.answer(painting, { delay: opened, json: { data: [{ b64_json }] } });
  void doubles.gateway.waitFor(painting).then(open);
  // In one breath, as a model does it.
  const [face, film, voice, boom] = await Promise.all([
    callTool(image, { nodeId: 'face', prompt: 'Anything' }, run),
    callTool(video, { nodeId: 'film', prompt: 'Anything', ratio: '16:9' }, run),
    callTool(audio, { nodeId: 'voice', input: 'Anything' }, run),
    callTool(sfx, { nodeId: 'boom', prompt: 'A door slams' }, run),
  ]);
  expect(face).toEqual({
    success: true,
    taskId: expect.any(String),
    message: `Image generation queued. Task ID: ${face.taskId}. Node face fills itself when the job ends: do not write its status or result.`,
  });
  // The voice says 'Hello' from the node's text, not the 'Anything' of the call, and the run's ids
  // are carried over into the task as workflowId, runId and stepId.
  expect(taskQueueService.getTaskById(voice.taskId!)).toMatchObject({
    workflowId: 'w',
    runId: 'series',
    stepId: 'generate-assets',
    args: { prompt: 'Hello', voice: 'Cherry', episodeId: 'ep-002' },
  });
  expect([film, voice, boom].map(({ success }) => success)).toEqual([true, true, true]);
  // The picture need not be there when the film is ordered: the line from face to film is enough
  // for the film not to count as made from text alone.
  expect(film.message).not.toContain('text alone');
  for (const id of ['face', 'film', 'voice', 'boom']) await isDone(id);
  expect(dataOf('face').resultImageUrl).toMatch(/^asset:/);
  expect(dataOf('voice').resultDuration).toBe(1);

  const jobs = doubles.gateway.tasks.jobs.map(({ body }) => body);
  // The node's size of 90 by 160 wins over the 16:9 of the call. It is scaled to a width of 480,
  // and 480 * 160 / 90 gives 853.3, sent as 853. The picture goes as a link whose host begins like
  // that of the storage double.
  expect(jobs.find(({ model }) => model === 'film-1')).toMatchObject({
    prompt: 'She smiles',
    duration: 3,
    width: 480,
    height: 853,
    images: [expect.stringContaining(doubles.storage.host.split('.')[0]!)],
  });
  // Sound is the exception to the node's words going first: the node's prompt is Chinese, and the
  // English one of the call is sent. The duration still comes from the node.
  expect(jobs.find(({ model }) => model === 'woosh')).toMatchObject({ prompt: 'A door slams', duration: 2 });
});

test('a whole chain ordered in one breath: each waits for the pictures that it is made from', async () => {
  const shot = { model: 'picture-1', size: '64x96' };
  const { run, isDone } = await makeSeries(
    'chain',
    [
      node('cast', 'aiImage', { ...shot, prompt: 'Ann, with a red scarf' }),
      node('frame', 'aiImage', { ...shot, prompt: 'Ann at the door' }),
      node('film', 'aiVideo', { prompt: 'She knocks', model: 'film-1' }),
    ],
    [
      { id: 'a', source: 'cast', target: 'frame' },
      { id: 'b', source: 'frame', target: 'film' },
    ],
  );
  // The three are ordered together, so frame and film are accepted before the pictures they need
  // exist.
  const answers = await Promise.all([
    callTool(image, { nodeId: 'cast' }, run),
    callTool(image, { nodeId: 'frame' }, run),
    callTool(video, { nodeId: 'film' }, run),
  ]);
  expect(answers.map(({ success }) => success)).toEqual([true, true, true]);
  expect(answers[2].message).not.toContain('text alone');
  // Waiting for the last link is enough: film needs the picture of frame, and frame that of cast.
  // The arguments are read after this because the pictures' addresses can be known only once those
  // jobs have ended.
  await isDone('film');
  const argsOf = (taskId: string) => taskQueueService.getTaskById(taskId)?.args;
  expect(argsOf(answers[1].taskId!)).toMatchObject({
    referenceImageDataUrls: [expect.stringContaining('/cast.png')],
  });
  expect(argsOf(answers[2].taskId!)).toMatchObject({ imageUrls: [expect.stringContaining('/frame.png')] });
});

test('a picture of a series takes along whom its shot shows, and waits for the pictures that are being made', async () => {
  // Writes a character whose card calls its anchor picture ready, but not the picture itself.
  // Whether that file exists is up to the test, which is what sets Ann, Bo and Cy apart.
  const card = (name: string) => {
    const anchorImageUrl = `asset://faces/anchors/characters/char-${name}.png`;
    const character = { id: `char-${name}`, name, anchorStatus: 'ready', anchorImageUrl };
    putFile('faces', `characters/char-${name}.json`, JSON.stringify(character));
    return anchorImageUrl;
  };
  const shots = [{ id: 's1', description: 'Ann, Bo and Cy', customFields: { characterRef: '' } }];
  const board = node('board', 'storyboard', { shots });
  // %41 is the letter A in URL spelling, so this names the same picture as Ann's card. It must be
  // sent once, not once for the prompt and once for the card.
  const prompt = 'Two at the door, as in asset://faces/anchors/characters/char-%41nn.png';
  const frame = node('frame', 'aiImage', { prompt, model: 'picture-1', size: '64x96' });
  // The source handle ties the frame to one shot of the board, and that shot's description names
  // the three characters.
  const row = { id: 'e', source: 'board', sourceHandle: 'shot-s1', target: 'frame' };
  const { run, isDone } = await makeSeries('faces', [board, frame], [row]);
  const [ann, bo] = ['Ann', 'Bo', 'Cy'].map(card);
  putFile('faces', 'assets/anchors/characters/char-Ann.png', await picture('64x64'));
  registerSeriesHandlers({ files: plainWorkspaceFiles });
  // Bo's picture is ordered just before the frame, so the frame's job finds it in the making.
  await ask('series:generateCharacterAnchor', {
    projectId: 'faces',
    characterId: 'char-Bo',
    prompt: 'Bo',
    model: 'picture-1',
  });
  const { taskId } = await callTool(image, { nodeId: 'frame' }, run);
  await isDone('frame');
  // The file of the third is gone, and holds up nothing.
  const sent = taskQueueService.getTaskById(taskId!)?.args.referenceImageDataUrls;
  // Ann keeps the spelling of the prompt. Bo's address ends in jpg although his card said png,
  // which shows that the job waited for the new picture and did not take the address from the old
  // card.
  expect(sent).toEqual([ann?.replace('Ann', '%41nn'), bo?.replace('png', 'jpg')]);
});

test('a film without a picture is made from text alone, and the answer says so', async () => {
  const { run, isDone } = await makeSeries('texts', [
    node('free', 'aiVideo', { prompt: 'Waves', model: 'film-1' }),
  ]);
  const free = await callTool(video, { nodeId: 'free', prompt: '' }, run);
  expect(free.message).toContain('It is made from text alone: no picture leads to the node.');
  await isDone('free');
});

// The same order is given twice, with and without the id of a run. Within a run the film is
// refused while the picture before it is lacking, and its node stays idle; without a run it is
// made.
test('a film whose picture could not be made waits for it in a run; in a talk it can be had from text', async () => {
  const { run, dataOf, isDone } = await makeSeries(
    'waits',
    [
      node('frame', 'aiImage', { prompt: 'A grey sea', status: 'error' }),
      node('film', 'aiVideo', { prompt: 'Waves', model: 'film-1' }),
    ],
    [{ id: 'e', source: 'frame', target: 'film' }],
  );
  const refused = await callTool(video, { nodeId: 'film', prompt: '' }, run);
  expect(refused.error).toBe('Not ordered: it is made from “frame”. Go on without it.');
  expect(dataOf('film').status).toBe('idle');
  // Taking out workflowRunId is the whole difference between the two orders; project, episode and
  // the other ids stay.
  const { workflowRunId: _, ...talk } = run;
  await callTool(video, { nodeId: 'film', prompt: '' }, talk);
  await isDone('film');
});

const ORDERS = { method: 'POST', path: '/v1/video/generations' };
/**
 * What is sent in place of the pictures: the label and prompt of the node Ruth, the prompt of
 * frame that she leads to, and last the film's own prompt.
 */
const WORDS = 'Ruth: A woman of sixty\nRuth at the door\nShe knocks';

// Nothing is paid for an order that is refused for what it holds. Any other may have been taken.
test.each([
  ['a run', 413, [WORDS]],
  ['a run', 403, []],
  ['a press of the button', 413, []],
])('without cloud storage pictures go along; %s is refused with %i', async (asker, status, fromWords) => {
  // The length of the asker's name keeps the projects of the rows apart: inside-5-413,
  // inside-5-403 and inside-21-413.
  const id = `inside-${asker.length}-${status}`;
  const frame = `asset://${id}/images/a.png`;
  const { run, dataOf } = await makeSeries(
    id,
    [
      node('Ruth', 'aiImage', { prompt: 'A woman of sixty', resultImageUrl: `asset://${id}/images/r.png` }),
      node('frame', 'aiImage', { prompt: 'Ruth at the door', resultImageUrl: frame }),
      node('film', 'aiVideo', { prompt: 'She knocks', model: 'film-1' }),
    ],
    [
      { id: 'a', source: 'Ruth', target: 'frame' },
      { id: 'b', source: 'frame', target: 'film' },
    ],
  );
  putFile(id, 'assets/images/a.png', await picture('64x64'));
  // Without a login there is no cloud storage, so the pictures travel inside the order as data. No
  // later test logs in again.
  await supabaseAuthService.logout();
  // The gateway double remembers the orders of earlier tests and rows; this count cuts them off
  // further down.
  const before = doubles.gateway.seen(ORDERS).length;
  // Refuses an order that has a picture inside and lets one of words through. The message quotes
  // the entire order, picture data included, so the test can see whether that data ends up in the
  // stored task.
  doubles.gateway.disturb = ({ path, json }) =>
    path === ORDERS.path && JSON.stringify(json).includes('data:image')
      ? { status, json: { error: { message: `No pictures in ${JSON.stringify(json)}` } } }
      : undefined;
  const order = { projectId: id, episodeId: 'ep-002', nodeId: 'film', prompt: 'She knocks', model: 'film-1' };
  const { taskId } =
    asker === 'a run'
      ? await callTool(video, { nodeId: 'film', prompt: '' }, run)
      : await enqueueCanvasVideoTask({ ...order, width: 90, height: 160, imageUrls: [frame], label: '' });
  const end = () => taskQueueService.getTaskById(taskId!)!;
  // With 413 a run sends a second order in words, which passes, and the task completes. With 403,
  // or when the button was pressed, the first refusal is the end of it.
  await expect.poll(() => end().status).toBe(fromWords.length > 0 ? 'completed' : 'failed');
  doubles.gateway.disturb = () => undefined;

  const orders = doubles.gateway
    .seen(ORDERS)
    .slice(before)
    .map(({ json }) => json as Record<string, unknown>);
  expect(orders[0]).toMatchObject({
    prompt: 'She knocks',
    images: [expect.stringMatching(/^data:image\/jpeg/)],
  });
  // Takes the images first and the prompt only if there are none, so a second order that still
  // carried pictures would not equal the expected words.
  expect(orders.slice(1).map(({ prompt, images }) => images ?? prompt)).toEqual(fromWords);
  // The reason stays, and no picture with it.
  const stored = JSON.stringify(end());
  expect(stored).toContain(`(HTTP ${status}): No pictures in`);
  expect(stored).not.toContain('/9j/');
  // The arguments keep the short asset address; the picture data made from it for the order is not
  // written back.
  expect(end().args.imageUrls).toEqual([frame]);
  if (asker === 'a run') expect(dataOf('film').sourceImageUrls).toEqual([frame]);
});

test('an order without reason is refused, and the node stays as it was', async () => {
  const { dataOf, run } = await makeSeries('refused', [
    node('face', 'aiImage', {
      prompt: 'A face',
      model: 'picture-1',
      size: '64x64',
      status: 'error',
      errorMessage: 'too dark',
    }),
    node('boom', 'aiSfx', { prompt: '门砰地关上' }),
  ]);
  // Gives back the error alone, so an accepted order shows as undefined.
  const refusal = async (tool: typeof image, nodeId: string, context: object = run) =>
    (await callTool(tool, { nodeId, prompt: 'x' }, context as Record<string, unknown>)).error;
  expect(await refusal(video, 'face')).toBe('Node face is of the type aiImage, not aiVideo');
  expect(await refusal(image, 'gone')).toBe('No node to generate: gone');
  // The node's Chinese prompt does not do for a sound, and this call brings none of its own.
  expect((await callTool(sfx, { nodeId: 'boom' }, run)).error).toContain('give one in "prompt"');
  expect(await refusal(image, 'face', {})).toBe('缺少项目上下文');
  expect(dataOf('face')).toMatchObject({ status: 'error', errorMessage: 'too dark' });
  // An answer that hangs keeps the first job in progress, so the second order for the same node
  // meets it. Of the two, the first is taken and the second refused.
  doubles.gateway.answer({ path: '/v1/images/generations' }, { hang: true });
  const twice = await Promise.all([refusal(image, 'face'), refusal(image, 'face')]);
  expect(twice).toEqual([undefined, '该节点已有进行中的图片任务']);
  // The hanging job would never end by itself, so it is cancelled before the next test.
  for (const { id } of taskQueueService.getQueue({ projectId: 'refused' })) await taskQueueService.cancel(id);
});

test('an order without an answer is not paid twice for a node that kept its older film, until somebody sets it back', async () => {
  const older = { resultVideoUrl: 'asset://kept/videos/calm.mp4', status: 'done' };
  const { dataOf, run, isDone } = await makeSeries('kept', [
    node('film', 'aiVideo', { prompt: 'A storm', model: 'film-1', ...older }),
  ]);
  const sent = { path: '/v1/video/generations', body: 'A storm' };
  // The connection breaks after the order was sent, so nobody can tell whether it was taken. The
  // node keeps its older film and the status done and gains only an error message.
  doubles.gateway.answer(sent, { reset: true });
  const order = () => callTool(video, { nodeId: 'film', prompt: '' }, run);
  await order();
  await expect.poll(() => dataOf('film')).toMatchObject({ ...older, errorMessage: expect.any(String) });
  expect((await order()).error).toContain('may be paid for already');
  expect(doubles.gateway.seen(sent)).toHaveLength(1);

  const canvas = { nodes: [{ ...node('film', 'aiVideo', dataOf('film')) }], edges: [] };
  // Puts the saved data back with nothing but the status changed. Setting it to idle is what
  // permits a new order; the error message is still there.
  canvas.nodes[0]!.data = { ...dataOf('film'), status: 'idle' };
  putFile('kept', 'episodes/ep-002/canvas.json', JSON.stringify(canvas));
  expect((await order()).success).toBe(true);
  await isDone('film');
  expect(dataOf('film').resultVideoUrl).not.toBe(older.resultVideoUrl);
});

test('without a node a job of its own is queued', async () => {
  // Looks at the arguments of the queued task, not at its outcome: these jobs may still be waiting
  // or fail without harm to the test.
  const args = async (tool: typeof image, input: object, run = {}) =>
    taskQueueService.getTaskById((await callTool(tool, input, run)).taskId!)?.args;
  const agent = { nodeId: '', source: 'agent', projectId: '' };
  expect(await args(image, { prompt: 'x' })).toMatchObject({
    ...agent,
    size: '1024x1024',
    label: 'Agent Image',
  });
  expect(await args(video, { prompt: 'x' })).toMatchObject({ ...agent, ratio: '16:9', label: 'Agent Video' });
  // Nobody in a talk would hear that the job failed for want of a model.
  expect(await callTool(sfx, { prompt: 'x' }, {})).toMatchObject({
    error: 'Please configure a sound effects model in Settings',
  });
  expect(await args(sfx, { prompt: 'x', model: 'woosh', projectId: 'other' })).toMatchObject({
    ...agent,
    label: 'Agent SFX',
  });
  expect(await callTool(sfx, {}, {})).toMatchObject({ success: false });
  expect(await callTool(audio, { input: 'x' }, {})).toEqual({
    success: false,
    error: 'projectId is required for audio generation',
  });
});

test('what was made for no node and could not be fetched is not ordered anew; another take is', async () => {
  await makeProject({ id: 'loose' });
  // The gateway answers with a link, so making a picture and fetching it are two steps, and the
  // second can fail alone.
  doubles.gateway.pictures = 'url';
  const sent = { path: '/v1/images/generations', body: 'A loose leaf' };
  const wish = { prompt: 'A loose leaf', model: 'picture-1', size: '64x64' };
  const order = async () => (await callTool(image, wish, { projectId: 'loose' })).taskId!;
  const endOf = (taskId: string) =>
    expect.poll(() => taskQueueService.getTaskById(taskId)?.status, { timeout: 10_000 });
  doubles.files.answer({ path: /^\/pictures\// }, { status: 403 });
  await endOf(await order()).toBe('failed');
  // The second order for the same wish completes without a new request to the gateway, because the
  // picture was made already and lacked nothing but the fetching.
  await endOf(await order()).toBe('completed');
  expect(doubles.gateway.seen(sent)).toHaveLength(1);
  // Once the picture has been delivered, the same wish means another take. Two more orders are
  // placed before either is awaited, which brings the requests from one to three.
  for (const taskId of [await order(), await order()]) await endOf(taskId).toBe('completed');
  expect(doubles.gateway.seen(sent)).toHaveLength(3);
});

test('an edited picture whose file was not there is fetched when it is asked for again', async () => {
  await makeProject({ id: 'again' });
  putFile('again', 'assets/a.png', await picture('8x8', 'a'));
  doubles.gateway.pictures = 'url';
  doubles.files.answer({ path: /^\/pictures\// }, { status: 403 });
  const wish = { imagePath: 'assets/a.png', prompt: 'Make it green', size: '16x8' };
  const edit = () => callTool(createModifyImageTool(), wish, { projectId: 'again' });
  const before = doubles.gateway.requests.length;
  // The elements are evaluated one after the other, so the second edit starts when the first has
  // failed. It fetches the picture that was made then, and the gateway counts one request for
  // both.
  expect([(await edit()).success, (await edit()).success]).toEqual([false, true]);
  expect(doubles.gateway.requests).toHaveLength(before + 1);
});

test.each(['b64_json', 'url'] as const)('an edited picture comes as %s', async (way) => {
  await makeProject({ id: 'edits' });
  const source = await picture('8x8', 'a');
  putFile('edits', 'assets/a.webp', source);
  doubles.gateway.pictures = way;
  const edit = (imagePath: string) =>
    callTool(
      createModifyImageTool(),
      { imagePath, prompt: 'Make it red', size: '16x8' },
      { projectId: 'edits' },
    );
  const made = await edit('assets/a.webp');
  expect(made).toMatchObject({ success: true });
  expect(made.imagePath).toMatch(/\/edits\/assets\/images\/[0-9a-f]{8}\.png$/);
  expect(readFileSync(made.imagePath)).toEqual(await picture('16x8', 'Make it red'));
  const { form } = doubles.gateway.seen({ path: '/v1/images/edits' }).at(-1)!;
  const facts = { name: 'a.webp', type: 'image/webp' };
  expect(Object.fromEntries(form!)).toMatchObject({ model: 'dall-e-3', n: '1', image: facts });
  const asked = doubles.gateway.requests.length;
  // The path leads out of the project and is refused before the gateway hears of it, hence the
  // unchanged count of requests.
  expect((await edit('../p2/a.png')).error).toMatch(/^Path traversal detected/);
  expect(doubles.gateway.requests.length).toBe(asked);
});

test('a picture is edited in a size that the gateway has', async () => {
  await makeProject({ id: 'sized' });
  putFile('sized', 'assets/a.png', await picture('8x8', 'a'));
  // The wanted 1280x720 is not on offer. Its ratio of 1.78 lies nearer to the 1.5 of 1536x1024
  // than to the 1 of the square, so that size is sent.
  doubles.gateway.limits = { sizes: ['1024x1024', '1536x1024'] };
  const wish = { imagePath: 'assets/a.png', prompt: 'Make it blue', size: '1280x720' };
  expect(await callTool(createModifyImageTool(), wish, { projectId: 'sized' })).toMatchObject({
    success: true,
  });
  // The gateway is shared, so its limits are lifted again before the results are checked.
  doubles.gateway.limits = {};
  const { form = [] } = doubles.gateway.seen({ path: '/v1/images/edits' }).at(-1)!;
  expect(Object.fromEntries(form).size).toBe('1536x1024');
});

test('the user is asked for the eleventh sound of a talk, once for all that follow', async () => {
  // Asks for approval as often as told without ordering a sound. The count belongs to the context
  // handed in: a new one starts from nothing.
  const asks = (run: RequestContext, times: number) =>
    Array.from({ length: times }, () =>
      (sfx.requireApproval as (input: object, run: RequestContext) => boolean)({}, run),
    );
  for (const isApproved of [true, false]) {
    const run = new RequestContext([['projectId', 'p1']]);
    // Ten sounds are free, and the eleventh and twelfth ask as long as nobody has decided.
    expect(asks(run, 12)).toEqual([...Array(10).fill(false), true, true]);
    sfx.onDecision?.(isApproved, run);
    expect(asks(run, 2)).toEqual([false, false]);
    // The order gets the entries of the context and not the object itself, so the user's decision
    // has to be among them.
    const order = callTool(sfx, { prompt: 'Rain' }, Object.fromEntries(run.entries()));
    // After a no, the user is not asked again, but the order itself throws. After a yes, it has
    // only to come through without throwing.
    if (!isApproved) await expect(order).rejects.toThrow('wants no more sounds');
    else await order;
  }
  // The generating workflow may order twenty sounds unasked, while another workflow asks at the
  // eleventh like a talk.
  expect(asks(new RequestContext([['workflowId', GENERATE_WORKFLOW]]), 20)).not.toContain(true);
  // A model has begun it.
  expect(asks(new RequestContext([['workflowId', 'article']]), 11)).toContain(true);
});

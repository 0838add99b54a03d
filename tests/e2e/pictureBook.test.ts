/*
 * Makes a picture book of a hero and six pages by talk, changes it by talk and by hand, and
 * exports it. `direct` plays the model and decides from the messages and the tools on offer, so
 * the program has to supply the right instructions and tools for the talk to succeed. The test
 * follows the canvas file and the total number of picture orders, which grows only by what has
 * really changed.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import type { CanvasNode } from '../../common/canvas';
import { type ChatReply, type ChatRequest, messageText } from '../doubles';
import { addProjects } from './addProjects';
import { doubles, main, openStudio, studio } from './openStudio';

// The picture model is entered while the program is not yet running; the rest of the settings is
// kept.
openStudio(async () => {
  const file = join(doubles.home, '.tessaloom/settings.json');
  const settings = JSON.parse(readFileSync(file, 'utf8'));
  writeFileSync(file, JSON.stringify({ ...settings, newApi: { ...settings.newApi, imageModel: 'image-1' } }));
});

/**
 * Both typed into the chat and looked for by `direct`, so the two cannot drift apart. It asks for
 * pages 2, 3 and 4 at night and for page 5 to go.
 */
const CHANGE = '第2、3、4页换成晚上，删掉第5页';

/** A director that goes by what the request says and offers, and by nothing else. */
function direct({ messages, tools = [] }: ChatRequest): ChatReply {
  // A tool that is not on offer turns into a text naming it, which then stands in the chat instead
  // of the awaited one.
  const call = (name: string, ask: object): ChatReply => {
    const isOffered = tools.some((tool) => tool.function.name === name);
    return isOffered ? { toolCalls: [{ name, arguments: ask }] } : { text: `没有 ${name}` };
  };
  const [last, before] = [messages.at(-1)!, messages.at(-2)];
  const heard = messageText(last.content);
  if (last.role === 'user' && heard.includes(CHANGE)) {
    // The change is begun only if the first message says that the canvas has no shots and names
    // the patch tool. Otherwise the reply is a text, and the canvas stays as it is.
    const isTold = /画布上没有镜头：.*patch_canvas_json/.test(messageText(messages[0]!.content));
    return isTold ? call('workspace_read_file', { relativePath: 'canvas.json' }) : { text: '没有说明' };
  }
  // A tool's result does not say here which tool it came from, so the message before it, which
  // holds the call, is searched for the name.
  if (last.role === 'tool' && JSON.stringify(before).includes('workspace_read_file')) {
    // Parsed twice: the result is JSON, and its `content` is the text of the canvas file, which is
    // JSON again.
    const { nodes } = JSON.parse(JSON.parse(heard).content) as { nodes: CanvasNode[] };
    // Looks the id up by the label that a reader sees, so the patch follows what the file really
    // contains.
    const idOf = (page: number) => nodes.find(({ data }) => data.label === `第${page}页`)!.id;
    const operations = [2, 3, 4].map((page): object => ({
      op: 'updateNode',
      nodeId: idOf(page),
      data: { prompt: `第${page}页，晚上` },
    }));
    // Three updates and one removal go in a single patch, so the canvas changes in one step.
    return call('patch_canvas_json', {
      operations: [...operations, { op: 'remove', path: `/nodes/${idOf(5)}` }],
    });
  }
  // Reached after a write or a patch. A failed one puts the tool's raw answer into the chat, where
  // it tells why.
  if (last.role === 'tool') return { text: JSON.parse(heard).success ? '画布改好了' : heard };
  const picture = (id: string, label: string) => ({
    ...{ id, type: 'aiImage', data: { label, prompt: label, size: '720x960' } },
  });
  const pages = [1, 2, 3, 4, 5, 6];
  // The reply to the first request: the fox and six pages, with an edge from the fox to each page.
  return call('write_canvas_json', {
    nodes: [picture('fox', '狐狸'), ...pages.map((page) => picture(`page${page}`, `第${page}页`))],
    edges: pages.map((page) => ({ id: `fox-${page}`, source: 'fox', target: `page${page}` })),
  });
}

test('a picture book is made, changed by talk and by hand, and leaves as one file for each picture', async () => {
  const [projectId = ''] = await addProjects(main, 'Fox');
  const folder = join(doubles.home, '.tessaloom/projects', projectId);
  const nodes = () => JSON.parse(readFileSync(join(folder, 'canvas.json'), 'utf8')).nodes as CanvasNode[];
  // Counts from the start of the program, so the numbers expected below are totals.
  const orders = () => doubles.gateway.requests.filter(({ path }) => path.includes('/images/')).length;
  const say = async (text: string) => {
    await main.click('nav button ::-p-text(概览)');
    await main.type('.composer__text:enabled', text);
    await main.click('.composer__send.tl-button--primary:enabled');
  };
  /** Presses "all", and waits until so many pictures were ordered, and each has come. */
  const makeAll = async (count: number) => {
    await main.click('nav button ::-p-text(画布)');
    await main.click('button[aria-label="批量运行"]');
    await main.click('[role="menuitem"] ::-p-text(全部生成)');
    // The orders are awaited first. Before they have begun nothing is 'generating' either, and the
    // second check alone would pass too early.
    await expect.poll(orders).toBe(count);
    await expect.poll(() => nodes().some(({ data }) => data.status === 'generating')).toBe(false);
  };
  doubles.gateway.chat.replyAlways({ tool: 'agent-researcher' }, direct);
  await main.click('.project-card ::-p-text(Fox)');
  await say('做一本绘本');
  await main.waitFor('.chat-list ::-p-text(画布改好了)');
  // The pages take their hero from the first picture.
  await makeAll(1);
  // One for the fox, then six for the pages, makes 7. After the change only the three night pages
  // are ordered anew, which makes 10, and page 1, made again by hand, brings 11.
  await makeAll(7);

  await say(CHANGE);
  // Seven nodes less page 5. Waiting for this keeps the next run from starting on the old canvas.
  await expect.poll(() => nodes().length).toBe(6);
  await makeAll(10);
  await main.click('.react-flow__node[data-id="page1"]');
  await main.click('.node-panel__foot .tl-button--primary:enabled');
  const files = () => readdirSync(join(folder, 'assets/images')).filter((name) => name.startsWith('older-'));
  // A picture that is replaced stays under a name of its own: pages 2 to 4 from the change by
  // talk, page 1 from the one by hand. The fox was made once and has none.
  await expect.poll(files).toEqual([1, 2, 3, 4].map((page) => `older-page${page}.png`));
  await expect.poll(() => nodes().some(({ data }) => data.status === 'generating')).toBe(false);
  expect(orders()).toBe(11);

  // With nothing chosen the list of all nodes is there.
  await main.page.locator('.react-flow__pane').click({ offset: { x: 400, y: 8 } });
  // The folder is given before the press that needs it, and the archive appears there.
  studio.choose(doubles.home);
  await main.click('[aria-label="全部导出"]');
  const archive = join(doubles.home, 'Fox_assets.zip');
  // Only the last part of each path is compared, so folders inside the archive do not matter.
  const names = () => Object.keys(unzipSync(readFileSync(archive))).map((name) => name.split('/').at(-1));
  await expect.poll(() => readdirSync(doubles.home)).toContain('Fox_assets.zip');
  // Six files named after the labels, without page 5 and without the older pictures. Both sides
  // are sorted, as the order within the archive does not count.
  expect(names().sort()).toEqual(
    ['狐狸', ...[1, 2, 3, 4, 6].map((page) => `第${page}页`)].map((name) => `${name}.png`).sort(),
  );
});

/*
 * Asks for single pictures in the chat and follows them to the canvas, to the panel beside it and
 * into the article. The chat double answers by script, so each test sets up its replies before it
 * sends a message, then waits for the scripted words to know that the turn is over. Both tests use
 * one project, whose article has a place for a picture.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { type ChatRequest, messageText } from '../doubles';
import { addProjects } from './addProjects';
import { doubles, main, openStudio } from './openStudio';

// Only the image model is added; the other settings, also those within `newApi`, are written back
// as they were.
openStudio(async () => {
  const file = join(doubles.home, '.tessaloom/settings.json');
  const settings = JSON.parse(readFileSync(file, 'utf8'));
  writeFileSync(file, JSON.stringify({ ...settings, newApi: { ...settings.newApi, imageModel: 'image-1' } }));
});
let folder: string;
beforeAll(async () => {
  const [projectId] = await addProjects(main, 'Cats');
  folder = join(doubles.home, '.tessaloom/projects', projectId!);
  writeFileSync(join(folder, 'article.md'), '# Cats\n\n【图：猫】');
  await main.click('.project-card ::-p-text(Cats)');
});

/**
 * `:enabled` makes both steps wait while the composer is not ready to take a message.
 */
const send = async (text: string) => {
  await main.type('.composer__text:enabled', text);
  await main.click('.composer__send.tl-button--primary:enabled');
};
/**
 * Counts over the whole file and not for one test, so the zero expected further down also covers
 * the pictures wished for in the test before it.
 */
const pictures = () => doubles.gateway.requests.filter(({ path }) => path.includes('/images/'));

test('what is new on the canvas takes the panel from the node that was chosen before', async () => {
  // Sets up two replies for one message: a call that writes the node to the canvas, then the
  // closing text. The label is part of that text, so the second wish cannot be taken as done
  // because of the first one's answer.
  const wish = async (id: string, label: string) => {
    const node = { id, type: 'aiImage', data: { label, prompt: label } };
    const write = { toolCalls: [{ name: 'write_canvas_json', arguments: { nodes: [node] } }] };
    doubles.gateway.chat.reply({ tool: 'agent-researcher' }, write, { text: `选中“${label}”` });
    await send(`给我画一只${label}`);
    await main.waitFor(`.chat-list ::-p-text(选中“${label}”)`);
    await main.click('nav button ::-p-text(画布)');
  };
  await wish('dog', '黑狗');
  // The dog is chosen by hand. The bird is never clicked, so the panel can show it only by turning
  // to the new node itself.
  await main.click('.react-flow__node[data-id="dog"]');
  await main.waitFor('.right-panel ::-p-text(黑狗)');
  await main.click('nav button ::-p-text(概览)');
  await wish('bird', '白鸟');
  await main.waitFor('.right-panel ::-p-text(白鸟)');
  await main.click('nav button ::-p-text(概览)');
});

test('one picture is wished for without a plan, made by its own button, and waits for its article', async () => {
  const node = { id: 'cat', type: 'aiImage', data: { label: '橘猫', prompt: '窗台上的橘猫' } };
  const asked: string[] = [];
  doubles.gateway.chat.replyAlways({ tool: 'agent-researcher' }, ({ messages }: ChatRequest) => {
    // Keeps the last two messages of each request, enough to see what was put beside the user's
    // own words.
    asked.push(
      messages
        .slice(-2)
        .map(({ content }) => messageText(content))
        .join('\n'),
    );
    // The answer depends on how many requests have come: the first gets the canvas call, the
    // second the text that follows it, and later ones the text about the article.
    if (asked.length === 1)
      return { toolCalls: [{ name: 'write_canvas_json', arguments: { nodes: [node] } }] };
    return { text: asked.length === 2 ? '选中“橘猫”，按“生成图片”。' : '放进去了。' };
  });
  await send('给我画一只猫');
  await main.waitFor('.chat-list ::-p-text(选中“橘猫”)');
  // The wish has put a node on the canvas, but nothing is ordered before its button is pressed.
  expect(pictures()).toHaveLength(0);

  await main.click('nav button ::-p-text(画布)');
  await main.click('.react-flow__node[data-id="cat"]');
  await main.click('.node-panel__foot button:enabled ::-p-text(生成图片)');
  await main.waitFor('.node-panel ::-p-text(下载)');
  expect(pictures()).toHaveLength(1);

  // The notice of the order stands there still, and is not in the way.
  await main.click('nav button ::-p-text(概览)');
  await send('放进文章');
  await main.waitFor('.chat-list ::-p-text(放进去了)');
  // Two requests for the first message and one for the second. A turn started by the finished
  // picture itself would have added another.
  expect(asked).toHaveLength(3);
  // The request names the picture as not yet used in the article and gives its stored file, though
  // the user wrote neither.
  expect(asked[2]).toMatch(/article\.md 还没有用的图：“橘猫” asset:\S+\.png/);
  expect(asked[2]).not.toContain('系统续跑');
});

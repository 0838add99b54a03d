/*
 * Talks with the agents through the chat of the window, while the gateway double speaks their
 * parts, and checks the talk as the user sees it: questions, approvals, stopping, a restart,
 * attachments and the place in a long list. Replies are laid down before the message that uses
 * them. start fills studio and main, and runs again in the second test, so the helpers read main
 * at the call. The first four tests go on in the project Harbour; the last two make their own and
 * fill its history before opening it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { sha256Of } from '../../main/tools';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { type Doubles, picture, startDoubles } from '../doubles';
import { fillChat } from '../fillChat';
import { addProjects } from './addProjects';
import { startStudio } from './startStudio';

/** That of the page. */
declare const appBridge: AppBridge;

let doubles: Doubles;
let studio: TestProgram;
let main: TestWindow;

beforeAll(async () => {
  doubles = await startDoubles();
  await start();
  await addProjects(main, 'Harbour');
  await main.click('.project-card ::-p-text(Harbour)');
});
afterAll(async () => {
  await studio.quit();
  await doubles.stop();
});

/**
 * Takes the same doubles each time, and with them the same home folder, from which a second start
 * gets its talk back.
 */
async function start() {
  studio = await startStudio(doubles);
  main = await studio.window();
}

const research = `# 调研\n\n## 核心结论\n\n${'港口在夜里也有人工作，灯光来自吊车。'.repeat(30)}`;
/** What the director says, and what the researcher. */
const director = { tool: 'agent-researcher' };
const researcher = { tool: 'commit_plan_artifact' };
/**
 * With before given, the call carries the hash of the document that it replaces; without it
 * expectedSha256 stays undefined.
 */
const writes = (content: string, before?: string) => ({
  toolCalls: [
    {
      name: 'commit_plan_artifact',
      arguments: { content, expectedSha256: before && sha256Of(before) },
    },
  ],
});
const delegates = (prompt: string) => ({ toolCalls: [{ name: 'agent-researcher', arguments: { prompt } }] });
/** While a reply comes the way to stop it stands there. */
const sendButton = '.composer__send.tl-button--primary';
const send = async (text: string) => {
  await main.type('.composer__text:enabled', text);
  await main.click(`${sendButton}:enabled`);
};
const press = (button: string) => main.click(`.interaction-bar button ::-p-text(${button})`);
const talk = () => main.text('.chat-list');

test('a turn: a question is answered, a document sent back and approved, a reply stopped', async () => {
  const { chat } = doubles.gateway;
  const question = { message: '哪一种灯光？', questions: ['冷', '暖'] };
  // Used up in order, one per turn of the director: it asks, passes the research on, passes the
  // addition on after the user's objection, and closes.
  chat.reply(
    director,
    { text: '先定灯光。', toolCalls: [{ name: 'confirm_creative_choices', arguments: question }] },
    { text: '那就暖光。', ...delegates('调研夜里的港口') },
    { text: '我让他补充。', ...delegates('补充声音。mode: incremental') },
    { text: '调研写好了。' },
  );
  // The second version names the hash of the first, the document that the user has sent back.
  chat.reply(researcher, writes(research), { text: '写好了。' }, writes(`${research}\n\n汽笛。`, research), {
    text: '补好了。',
  });

  await send('拍一支港口的短片');
  await main.waitFor('.interaction-bar ::-p-text(哪一种灯光？)');
  await main.type('.interaction-bar textarea', '暖');
  await press('回复并继续');

  await main.waitFor('.interaction-bar ::-p-text(research.md)');
  await main.type('.interaction-bar textarea', '还缺声音');
  await press('要求修改');
  // Waits until the objection has come back to the director, so that the approval that follows is
  // given to the second version and not to the first.
  await main.waitFor('.chat-list ::-p-text(我让他补充。)');
  await press('批准');
  await main.waitFor('.chat-list ::-p-text(调研写好了。)');
  await main.waitFor(sendButton);
  expect(await talk()).toMatch(/先定灯光。\s+暖\s+那就暖光。[\s\S]+还缺声音/);

  // Long and slow, so that it is still coming when it is stopped.
  chat.reply({ last: '讲个故事' }, { text: '从前有一艘船。'.repeat(500), stream: { pause: 20 } });
  await main.type('.composer__text:enabled', '讲个故事');
  // Pressed twice, and typed on at once: the words stand in the box, and their space stops nothing.
  await main.page.locator(sendButton).click({ count: 2 });
  await main.page.keyboard.type('a b');
  await main.waitFor('.chat-list ::-p-text(从前有一艘船)');
  expect(await main.page.$eval('.composer__text', (box) => (box as HTMLTextAreaElement).value)).toBe('a b');
  // Three characters, three presses: the box has to be empty before the next message.
  for (const _ of 'a b') await main.page.keyboard.press('Backspace');
  await main.click('.composer__send ::-p-text(停止生成)');
  chat.reply({ last: '晚安' }, { text: '晚安，船长。' });
  await send('晚安');
  await main.waitFor('.chat-list ::-p-text(晚安，船长。)');
});

test('a question outlives the program, and so does what stands in the composer', async () => {
  const { chat } = doubles.gateway;
  const question = { message: '几点的船？', questions: ['早', '晚'] };
  chat.reply(director, {
    text: '还有一件事。',
    toolCalls: [{ name: 'confirm_creative_choices', arguments: question }],
  });
  await send('接着做');
  await main.waitFor('.interaction-bar ::-p-text(几点的船？)');
  // Quits with the question still open. No reply is laid down for the new start until the question
  // is seen again, so it comes from what was stored.
  await studio.quit();

  await start();
  await main.click('.project-card ::-p-text(Harbour)');
  await main.waitFor('.interaction-bar ::-p-text(几点的船？)');
  chat.reply(director, { text: '那就坐晚班船。' });
  await main.type('.interaction-bar textarea', '晚');
  await press('回复并继续');
  await main.waitFor('.chat-list ::-p-text(那就坐晚班船。)');
  expect(await talk()).toContain('还有一件事。');

  await main.type('.composer__text:enabled', '半句话');
  await main.click('.top-bar__home');
  await main.click('.project-card ::-p-text(Harbour)');
  await main.page.waitForFunction(
    () => document.querySelector<HTMLTextAreaElement>('.composer__text')?.value === '半句话',
  );
});

test('a pasted picture goes along with the message, and shows in it', async () => {
  const png = (await picture('80x60')).toString('base64');
  await main.click('.composer__text:enabled');
  // As the system hands over a copied picture.
  await main.evaluate(async (data) => {
    // The picture crosses into the page as base64 text, and atob yields one character per byte.
    const bytes = Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0));
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([bytes], 'image.png', { type: 'image/png' }));
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    document.querySelector('.composer__text')?.dispatchEvent(paste);
  }, png);
  await main.waitFor('.composer .attachment-card img[data-loaded]');
  // The pasted file is called image.png, but the model is told a name that begins with paste-.
  doubles.gateway.chat.reply({ last: /Attached project files:[\s\S]+paste-.+\.png/ }, { text: '好光。' });
  await main.click(`${sendButton}:enabled`);
  await main.waitFor('.chat-message--user .attachment-card img[data-loaded]');
  await main.waitFor('.chat-list ::-p-text(好光。)');
});

test('a dropped file that is no picture is refused aloud', async () => {
  await main.evaluate(() => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(['Ann: Hello'], 'script.txt', { type: 'text/plain' }));
    const drop = new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true });
    document.querySelector('.composer__text')?.dispatchEvent(drop);
  });
  await main.waitFor('.composer__notice ::-p-text(script.txt 未添加)');
});

test('a long talk stays where it is read, and draws little of itself', async () => {
  await main.click('.top-bar__home');
  const [long = ''] = await addProjects(main, 'Long');
  fillChat(doubles.home, long, 1000);
  await main.click('.project-card ::-p-text(Long)');
  await main.waitFor('[data-id="message-999"]');
  const { page } = main;
  const box = (await page.$('.chat-scroll__box'))!;
  /** How far below the edge of the talk a message lies. */
  const topOf = (index: number) =>
    page.$eval(`[data-id="message-${index}"]`, (row) => row.getBoundingClientRect().top);
  const scroll = async (deltaY: number) => {
    // The wheel turns whatever lies under the mouse, hence the hover. The frame and the 50 ms give
    // the list time to draw and measure new rows.
    await box.hover();
    await page.mouse.wheel({ deltaY });
    await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done, 50))));
  };

  const findRead = () =>
    page.$$eval('[data-id]', (rows) => {
      // The first row that begins more than 100 pixels down; message-947 yields 947.
      const row = rows.find((one) => one.getBoundingClientRect().top > 100);
      return Number(row?.getAttribute('data-id')?.slice('message-'.length));
    });

  // Far up, over heights that nobody has measured yet: what is read moves as far as the wheel, and no further.
  for (let step = 0; step < 20; step++) {
    // Chosen anew at each step, because rows that move far out of sight leave the page, and topOf
    // fails without its row.
    const index = await findRead();
    const before = await topOf(index);
    await scroll(-900);
    // A precision of -1 allows just under 5 pixels.
    expect((await topOf(index)) - before).toBeCloseTo(900, -1);
  }
  const read = await findRead();
  expect(read).toBeLessThan(950);
  expect((await page.$$('[data-id]')).length).toBeLessThan(80);

  const place = await topOf(read);
  doubles.gateway.chat.reply(
    { last: '灯塔' },
    { text: '光扫过海面。\n\n'.repeat(40), stream: { pause: 10 } },
  );
  await main.evaluate(
    (projectId) =>
      appBridge.chat.enqueueOrchestratorRun({
        projectId,
        stageId: 'topic',
        streamId: 'from-elsewhere',
        userMessageId: 'asked-elsewhere',
        assistantMessageId: 'reply-elsewhere',
        message: '灯塔',
      }),
    long,
  );
  // Twenty of its forty paragraphs are enough: the reply is growing below the reader, and may not
  // move the row by half a pixel.
  await page.waitForSelector('[data-id="reply-elsewhere"] .tl-markdown p:nth-of-type(20)');
  expect(await topOf(read)).toBeCloseTo(place, 0);

  await main.click('[aria-label="回到最新消息"]');
  await page.waitForFunction(() => {
    const { scrollTop, scrollHeight, clientHeight } = document.querySelector('.chat-scroll__box')!;
    return scrollHeight - scrollTop - clientHeight < 2;
  });
});

test('who reads a long reply stays at its paragraph while the rest is drawn above', async () => {
  await main.click('.top-bar__home');
  const [wordy = ''] = await addProjects(main, 'Wordy');
  // Each round gives a list item and one paragraph, so the page ends up with 6000 p elements, the
  // number the loop below waits for.
  const text = Array.from({ length: 6000 }, (_, at) => `- ${at}\n\n第 ${at} 段，**光**扫过海面。`).join(
    '\n\n',
  );
  fillChat(doubles.home, wordy, 2, { name: 'wordy', textOf: (index) => (index === 1 ? text : '灯塔') });
  await main.click('.project-card ::-p-text(Wordy)');
  await main.waitFor('[data-id="wordy-1"] .tl-markdown p');
  const moved = await main.evaluate(async () => {
    const box = document.querySelector('.chat-scroll__box')!;
    const paragraphs = () => [...document.querySelectorAll('[data-id="wordy-1"] .tl-markdown p')];
    box.scrollTop -= 500;
    await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
    const { top: edge } = box.getBoundingClientRect();
    // Keeps the element itself. Were the paragraph drawn anew, the old element would be detached
    // and report a position of 0, and the check would fail.
    const read = paragraphs().find((one) => one.getBoundingClientRect().top > edge)!;
    const place = read.getBoundingClientRect().top;
    const count = paragraphs().length;
    while (paragraphs().length < 6000) await new Promise((done) => setTimeout(done, 50));
    await new Promise((done) => requestAnimationFrame(() => setTimeout(done, 50)));
    return { drawnSince: paragraphs().length - count, by: read.getBoundingClientRect().top - place };
  });
  // Makes the next check mean something: it counts the paragraphs drawn after the place was noted.
  expect(moved.drawnSince).toBeGreaterThan(1000);
  expect(moved.by).toBeCloseTo(0, -1);
});

import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { ChatMessage } from '../common/chat';
import { ChatSessionWriter } from '../main/chat';
import { openMemoryDatabase } from '../main/memory';
import type { TestWindow } from '../platform/desktop/testing';
import { startDoubles } from './doubles';
import { addProjects } from './e2e/addProjects';
import { startStudio } from './e2e/startStudio';
import { type Figure, median } from './figures';

const LENGTH = 10_000;
const FRAME_MS = 1000 / 60;

/** The talk in a real window: a chat of 10,000 messages is opened, written in and answered. */
export async function bench(): Promise<Figure[]> {
  const doubles = await startDoubles();
  const studio = await startStudio({ home: doubles.home, environment: doubles.env });
  try {
    const window = await studio.window();
    const [long = '', empty = ''] = await addProjects(window, 'Long', 'Empty');
    fillChat(join(doubles.home, '.tessaloom'), long);
    const opened: number[] = [];
    const frame: number[] = [];
    for (let round = 0; round < 5; round++) {
      opened.push(await open(window, 'Long', `message-${LENGTH - 1}`));
      frame.push(await open(window, 'Empty', ''));
    }
    await open(window, 'Long', `message-${LENGTH - 1}`);
    const keys = await typeText(window);
    const text = 'One piece of the reply after the other. '.repeat(100);
    doubles.gateway.chat.reply({ last: 'tide' }, { text, stream: { letters: 4, pause: 5 } });
    const frames = await watchReply(window);
    const late = frames.filter((time) => time > FRAME_MS * 1.5);
    return [
      {
        name: `Open a chat of ${LENGTH.toLocaleString('en')} messages (an empty one: ${Math.round(median(frame))} ms)`,
        value: `${Math.round(median(opened))} ms`,
        aim: 'under 300 ms',
      },
      {
        name: 'Longest answer of the composer to a key in it',
        value: `${Math.max(...keys).toFixed(1)} ms`,
        aim: 'under 16 ms',
      },
      {
        name: `Late frames while 200 pieces a second stream, of ${frames.length}`,
        value: `${late.length}, the longest ${Math.round(Math.max(...frames))} ms`,
        aim: 'none',
      },
    ];
  } finally {
    await studio.quit();
    await doubles.stop();
  }
}

function fillChat(folder: string, projectId: string): void {
  const file = readdirSync(folder).find((name) => name.endsWith('.db'));
  const database = openMemoryDatabase(join(folder, file ?? 'memory.db'));
  const writer = new ChatSessionWriter(database);
  database.transaction(() => {
    for (let index = 0; index < LENGTH; index++) writer.upsertMessage(projectId, 'topic', message(index));
  });
  database.close();
}

function message(index: number): ChatMessage {
  const text = `${index}. A reply of an ordinary length, as people **write** them.\n\n- with a list\n- of two`;
  const base = { id: `message-${index}`, content: text, timestamp: '2024-01-01T00:00:00.000Z' };
  if (index % 2 === 0) return { ...base, role: 'user' };
  const call = { toolName: 'read_file', toolCallId: '1', status: 'complete' };
  const parts: ChatMessage['parts'] = [
    { type: 'tool-call', ...call, content: '{"path":"a.md"}' },
    { type: 'tool-result', ...call, content: text },
    { type: 'text', content: text },
  ];
  return { ...base, role: 'assistant', parts, workflowAgentId: 'orchestrator' };
}

/** From the press on a project's card until its last message is painted. */
async function open(window: TestWindow, topic: string, lastId: string): Promise<number> {
  const isHome = await window.evaluate(() => document.querySelector('.project-card') !== null);
  if (!isHome) await window.click('.top-bar__home');
  await window.waitFor(`.project-card ::-p-text(${topic})`);
  return window.evaluate(
    async (name, id) => {
      const cards = [...document.querySelectorAll<HTMLElement>('.project-card')];
      const card = cards.find(({ textContent }) => textContent?.includes(name));
      const begin = performance.now();
      card?.querySelector('button')?.click();
      const selector = id ? `[data-id="${id}"]` : '.guide-welcome';
      while (!document.querySelector(selector)) await new Promise((done) => setTimeout(done));
      await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
      return performance.now() - begin;
    },
    topic,
    lastId,
  );
}

/** How long the page is busy with each key. */
async function typeText(window: TestWindow): Promise<number[]> {
  await window.click('.composer__text');
  await window.evaluate(() => {
    const times: number[] = [];
    let begin = 0;
    const { port1, port2 } = new MessageChannel();
    port2.onmessage = () => times.push(performance.now() - begin);
    addEventListener('keydown', () => (begin = performance.now()), { capture: true });
    // The message comes after all that the key has set off.
    addEventListener('input', () => port1.postMessage(0));
    Object.assign(globalThis, { keyTimes: times });
  });
  for (const letter of 'How does the tide turn, @storyboard-master?') {
    await window.page.keyboard.type(letter);
  }
  return window.evaluate(() => (globalThis as unknown as { keyTimes: number[] }).keyTimes);
}

/** Sends what was typed, and answers how long each frame took while the reply streamed. */
async function watchReply(window: TestWindow): Promise<number[]> {
  await window.click('.composer__send');
  await window.waitFor('.message-parts[data-streaming] .tl-markdown');
  return window.evaluate(async () => {
    const frames: number[] = [];
    let last = await new Promise<number>(requestAnimationFrame);
    while (document.querySelector('.message-parts[data-streaming]')) {
      const now = await new Promise<number>(requestAnimationFrame);
      frames.push(now - last);
      last = now;
    }
    return frames;
  });
}

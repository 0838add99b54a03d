/*
 * Times a chat window under heavy content: opening long chats, typing in the composer and drawing
 * streamed replies. The chats are written straight into the home folder, then opened by a click in
 * the window. Two measures are used: elapsed time, read inside the page, for openings and frames,
 * and the work of the page's thread, read over a DevTools session, for keys and streams. Each
 * reply is laid ready at the gateway before the text that calls for it is sent, and that text
 * holds the word the reply is filed under.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { TestWindow } from '../platform/desktop/testing';
import { startDoubles } from './doubles';
import { addProjects } from './e2e/addProjects';
import { startStudio } from './e2e/startStudio';
import { type Figure, median } from './figures';
import { fillChat } from './fillChat';

const LENGTH = 10_000;
const FRAME_MS = 1000 / 60;

const SCENE =
  '## 下一场\n\n灯塔下，**海浪**拍打礁石。他说：“天快亮了。”\n\n- 特写\n- 三秒\n\n| 镜 | 秒 |\n| - | - |\n| 1 | 3 |\n\n';
const LONG_REPLIES = [50_000, 95_000];
const ENDLESS = 1_000_000;

/** The talk in a real window: a chat of 10,000 messages is opened, written in and answered. */
export async function bench(): Promise<Figure[]> {
  const doubles = await startDoubles();
  const studio = await startStudio(doubles);
  try {
    const window = await studio.window();
    const [long = '', , wordy = ''] = await addProjects(window, 'Long', 'Empty', 'Wordy');
    fillChat(doubles.home, long, LENGTH);
    // A fraction in the count is dropped, so only whole scenes are written: at 77 letters a scene,
    // 50,000 gives 649 scenes, or 49,973 letters.
    const textOf = (index: number) => SCENE.repeat((LONG_REPLIES[index] ?? 0) / SCENE.length);
    fillChat(doubles.home, wordy, LONG_REPLIES.length, { name: 'long', textOf });
    const opened: number[] = [];
    const bare: number[] = [];
    const longReplies: number[] = [];
    // The three chats take turns, so that a slow spell of the machine falls on all of them and not
    // on one.
    for (let round = 0; round < 5; round++) {
      opened.push(await open(window, 'Long', `message-${LENGTH - 1}`));
      bare.push(await open(window, 'Empty', ''));
      longReplies.push(await open(window, 'Wordy', `long-${LONG_REPLIES.length - 1}`));
    }
    await open(window, 'Long', `message-${LENGTH - 1}`);
    // The older messages come in after those in sight.
    await sleep(2000);
    const workOf = await measureWork(window);
    const keys: number[] = [];
    await window.click('.composer__text');
    for (const letter of 'How does the tide turn, @storyboard-master?') {
      // Each key is measured by itself, because the figure is the worst of them and not their sum.
      keys.push(await workOf(() => window.page.keyboard.type(letter)));
    }
    const text = 'One piece of the reply after the other. '.repeat(100);
    // The 4,000 letters make 1,000 pieces; at five milliseconds apart they stream for about five
    // seconds.
    doubles.gateway.chat.reply({ last: 'tide' }, { text, stream: { letters: 4, pause: 5 } });
    let frames: number[] = [];
    const work = await workOf(async () => {
      frames = await watchReply(window);
    });
    // Forty times as fast as a model writes, so that it ends in half a minute.
    const endless = SCENE.repeat(ENDLESS / SCENE.length);
    doubles.gateway.chat.reply({ last: 'harbour' }, { text: endless, stream: { letters: 200, pause: 5 } });
    await window.page.keyboard.type('What of the harbour?');
    let streamed: number[] = [];
    const endlessWork = await workOf(async () => {
      streamed = await watchReply(window);
    });
    // A frame at 60 a second lasts 16.7 ms, so the limit is 25 ms: slight jitter passes, while a
    // skipped frame, at about 33 ms, counts.
    const late = frames.filter((time) => time > FRAME_MS * 1.5);
    // The frames that had room in the time, not those that came: gaps of 16.7, 33.3 and 16.7 ms
    // make four. Divided by the three that came, the work for each would look larger the more
    // frames were dropped.
    const drawn = frames.reduce((sum, time) => sum + time, 0) / FRAME_MS;
    return [
      {
        name: `Open a chat of ${LENGTH.toLocaleString('en')} messages (an empty one: ${Math.round(median(bare))} ms)`,
        value: `${Math.round(median(opened))} ms`,
        aim: 'under 300 ms',
      },
      {
        name: `Open a chat of two replies, ${LONG_REPLIES.map((length) => length.toLocaleString('en')).join(' and ')} letters`,
        value: `${Math.round(median(longReplies))} ms`,
        aim: 'under 300 ms',
      },
      {
        name: 'Work of the page for one key in the composer, at most',
        value: `${Math.max(...keys).toFixed(1)} ms`,
        aim: 'under 16 ms',
      },
      {
        name: `Late frames while 200 pieces a second stream, of ${frames.length}`,
        value: `${late.length}; the page works ${(work / drawn).toFixed(1)} ms for each`,
        aim: 'none, under 16 ms',
      },
      {
        name: `Work of the page for a frame while ${ENDLESS.toLocaleString('en')} letters stream`,
        value: `${(endlessWork / streamed.length).toFixed(1)} ms, for ${Math.round(ENDLESS / streamed.length).toLocaleString('en')} letters`,
        aim: 'under 50 ms',
      },
    ];
  } finally {
    await studio.quit();
    await doubles.stop();
  }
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
      // Taken in the page right before the click, so the way from the test to the browser does not
      // count.
      const begin = performance.now();
      card?.querySelector('button')?.click();
      // A chat without messages has no last one to look for; there the welcome shows that it is
      // open.
      const selector = id ? `[data-id="${id}"]` : '.guide-welcome';
      // The timeout gives the thread back between two looks. A loop without it would keep the chat
      // from ever being drawn.
      while (!document.querySelector(selector)) await new Promise((done) => setTimeout(done));
      await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
      return performance.now() - begin;
    },
    topic,
    lastId,
  );
}

/** Counts what the page's thread has worked, whatever else the machine does meanwhile. */
async function measureWork({ page }: TestWindow) {
  const session = await page.createCDPSession();
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const read = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    // TaskDuration is a running total in seconds, hence the factor here and the difference below:
    // 1.250 before and 1.262 after are 12 ms of work.
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000;
  };
  return async (act: () => Promise<void>): Promise<number> => {
    const before = await read();
    await act();
    // What it has set off is drawn by then.
    await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))));
    return (await read()) - before;
  };
}

/** Sends what was typed, and answers how long each frame took while the reply streamed. */
async function watchReply(window: TestWindow): Promise<number[]> {
  await window.click('.composer__send');
  // Without this wait the loop below could look before the reply has begun, find nothing streaming
  // and answer with no frames.
  await window.waitFor('.message-parts[data-streaming] .tl-markdown');
  return window.evaluate(async () => {
    const frames: number[] = [];
    // The first frame only sets the starting point, so the wait for it is not in the list.
    let last = await new Promise<number>(requestAnimationFrame);
    while (document.querySelector('.message-parts[data-streaming]')) {
      const now = await new Promise<number>(requestAnimationFrame);
      frames.push(now - last);
      last = now;
    }
    return frames;
  });
}

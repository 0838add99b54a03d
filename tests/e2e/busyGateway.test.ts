import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { type Doubles, startDoubles } from '../doubles';
import { playProductions } from '../doubles/production';
import { addProjects } from './addProjects';
import { startStudio } from './startStudio';

// A gateway that takes three orders, and then none for a while.

/** That of the page. */
declare const appBridge: AppBridge;

const BAR = '.pipeline-bar__summary';
const FILMS = ['Harbour', 'Quay', 'Mole'];

let doubles: Doubles;
let studio: TestProgram;
let main: TestWindow;
/** What the pictures and the speech were made of. */
const heard: unknown[] = [];

async function open(): Promise<void> {
  studio = await startStudio(doubles);
  main = await studio.window();
}

beforeAll(async () => {
  doubles = await startDoubles();
  playProductions(doubles, { isHurried: true });
  doubles.gateway.limits = { pace: { orders: 3, ms: 15_000 } };
  const { makers } = doubles.gateway;
  doubles.gateway.makers = {
    ...makers,
    picture(size, prompt) {
      heard.push(prompt);
      return makers.picture(size, prompt);
    },
    speech(ask) {
      heard.push(ask.input);
      return makers.speech(ask);
    },
  };
  await open();
});
afterAll(async () => {
  await studio.quit();
  await doubles.stop();
});

function canvasOf(film: string) {
  const node = (id: string, type: string, data: object) => ({ id, type, position: { x: 0, y: 0 }, data });
  const link = (source: string, target: string, sourceHandle = 'source') => ({
    ...{ id: `${source}-${target}`, source, sourceHandle, target, targetHandle: 'target' },
  });
  const shot = { id: 'S01', description: film, dialogue: `Come to the ${film}`, duration: 2 };
  return {
    nodes: [
      node('board', 'storyboard', { label: 'Storyboard', shots: [shot] }),
      node('S01-image', 'aiImage', { label: 'S01 Image', prompt: film, size: '1280x720' }),
      node('S01-video', 'aiVideo', { label: 'S01 Video', prompt: `${film} by night`, duration: 2 }),
      node('S01-audio', 'aiAudio', { label: 'S01 Audio', prompt: shot.dialogue }),
    ],
    edges: [
      link('board', 'S01-image', 'shot-S01'),
      link('S01-image', 'S01-video'),
      link('board', 'S01-audio', 'shot-S01'),
    ],
  };
}

async function areAllWaiting(): Promise<boolean> {
  const queue = await appBridge.mediaTask.getQueue({ status: ['queued', 'generating'] });
  return queue.success && queue.tasks.length > 0 && queue.tasks.every(({ status }) => status === 'queued');
}

async function inEachFilm(act: () => Promise<unknown>): Promise<void> {
  for (const film of FILMS) {
    await main.page.evaluate(`location.hash = '#/'`);
    await main.page.reload();
    await main.click(`.project-card ::-p-text(${film})`);
    await act();
  }
}

test('three films wait for their turns, go on after a quit and a kill, and nothing is ordered twice', async () => {
  for (const film of FILMS) {
    const [projectId = ''] = await addProjects(main, film);
    const folder = join(doubles.home, '.tessaloom/projects', projectId);
    writeFileSync(join(folder, 'canvas.json'), JSON.stringify(canvasOf(film)));
  }
  await inEachFilm(async () => {
    await main.click(`${BAR} button ::-p-text(开始生成)`);
    await main.click('[role="dialog"] button:enabled ::-p-text(确认开始)');
    await main.page.waitForSelector('[role="dialog"]', { hidden: true });
  });
  await main.waitFor('.pipeline-bar ::-p-text(服务暂时不再接单)');

  // What was not ordered yet goes on when the user says so.
  const goOn = () =>
    inEachFilm(async () => {
      await main.waitFor(`${BAR} ::-p-text(影片已剪好), ${BAR} button ::-p-text(继续生成)`);
      const button = await main.page.$(`${BAR} button ::-p-text(继续生成)`);
      await button?.click();
    });
  await studio.quit();
  await open();
  await goOn();
  const made = () => [...heard, ...doubles.gateway.tasks.jobs.map(({ body }) => body.prompt)];
  await expect.poll(() => made().length).toBeGreaterThan(4);
  // Nobody knows what became of an order that is on its way: those that only wait are lost with nothing.
  await expect.poll(() => main.evaluate(areAllWaiting)).toBe(true);
  studio.process.kill('SIGKILL');
  await studio.waitForExit();
  await open();
  await goOn();
  await inEachFilm(() => main.waitFor(`${BAR} ::-p-text(影片已剪好)`));
  // Of each film one picture, one video and one line.
  expect(made().sort()).toEqual(
    FILMS.flatMap((film) => [film, `${film} by night`, `Come to the ${film}`]).sort(),
  );
});

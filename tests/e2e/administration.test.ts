/*
 * Checks that clearing stored data takes what it should and leaves the rest alone: first the talks
 * of projects, then the snapshots of runs. Stored data is written straight into the studio's home
 * and database, while the clearing is done through the screen. Both tests use the same studio, and
 * the second goes on in the project that the first has left open.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openMemoryDatabase } from '../../main/memory';
import { createAgentStorage } from '../../platform/agents';
import { fillChat } from '../fillChat';
import { addProjects } from './addProjects';
import { doubles, main, openStudio } from './openStudio';

openStudio();

async function chooseProjectsFolder(folder: string): Promise<void> {
  await main.click('[aria-label="设置"]');
  await main.page.locator('[placeholder^="默认: ~"]').fill(folder);
  await main.click('::-p-text(保存设置)');
  // Leaving before the new folder is confirmed as saved could let the next step run against the
  // old one.
  await main.waitFor('.settings-panel__save ::-p-text(已保存)');
  await main.page.keyboard.press('Escape');
}

async function openStorage(): Promise<void> {
  await main.click('[aria-label="记忆"]');
  await main.click('.centred-page__entry ::-p-text(数据存储)');
}

/** Presses the button of a card and the one of its question. */
async function cleanUp(button: string): Promise<void> {
  await main.click(`.storage-cleanup button:enabled ::-p-text(${button})`);
  // The card and its question carry the same label, so the second press is bound to the dialog.
  await main.click(`.tl-dialog .tl-button--danger ::-p-text(${button})`);
}

test('a clean-up takes the talks of lost projects, and none of those in another folder', async () => {
  const [harbour = ''] = await addProjects(main, 'Harbour');
  fillChat(doubles.home, harbour, 3);
  await main.waitFor('.project-card ::-p-text(Harbour)');
  await chooseProjectsFolder(join(doubles.home, 'films'));
  await addProjects(main, 'Lighthouse');
  // A random id belongs to no project in either folder, which makes this talk the lost one.
  fillChat(doubles.home, randomUUID(), 3, { name: 'lost' });

  await openStorage();
  // One and not two: Harbour lies outside the chosen folder by now, yet its talk must not be
  // counted.
  await main.waitFor('.storage-cleanup ::-p-text(1 个孤儿项目)');
  await cleanUp('清理全部孤儿数据');
  await main.waitFor('.storage-cleanup ::-p-text(未检测到孤儿 memory 记录。)');

  await main.page.keyboard.press('Escape');
  // Back in the first folder, Harbour's talk has to be readable still.
  await chooseProjectsFolder(join(doubles.home, '.tessaloom/projects'));
  await main.click('.project-card ::-p-text(Harbour)');
  await main.waitFor('.chat-list ::-p-text(2. A reply of an ordinary length)');
});

test('a talk goes on while what is stored of all runs is cleared away', async () => {
  const database = openMemoryDatabase(join(doubles.home, '.tessaloom/memory.db'));
  const storage = createAgentStorage({ db: database, id: 'filled' });
  // 300 snapshots of 200,000 letters come to 60 million, enough to give the clearing real work
  // while the reply is coming in.
  for (let run = 0; run < 300; run++) {
    storage.saveSnapshot({ workflowName: 'film', runId: `run-${run}` }, 'x'.repeat(200_000));
  }
  storage.close();
  database.close();

  // 60 times 28 letters and a last 12 make 1,692; at four a piece that is 423 pieces, so the reply
  // is still under way during the clean-up.
  const text = `${'The tide turns twice a day. '.repeat(60)}That is all.`;
  doubles.gateway.chat.reply({ last: 'tide' }, { text, stream: { letters: 4, pause: 20 } });
  await main.type('.composer__text:enabled', 'How does the tide turn?');
  await main.click('.composer__send.tl-button--primary:enabled');
  // The clearing must not begin before the reply has started, or nothing would be there to
  // disturb.
  await main.waitFor('.chat-list ::-p-text(The tide turns twice)');

  await openStorage();
  await main.click('button ::-p-text(刷新)');
  await main.waitFor('.storage-cleanup ::-p-text(300 条)');
  await main.click('[aria-label="清理范围"]');
  await main.click('[role="option"] ::-p-text(全部快照)');
  await cleanUp('清理');
  await main.waitFor('.storage-cleanup ::-p-text(未检测到 Workflow 快照。)');
  await main.page.keyboard.press('Escape');
  // These words close the reply, so seeing them shows that it ran to its end.
  await main.waitFor('.chat-list ::-p-text(That is all.)');
  expect(await main.text('.chat-list')).not.toContain('中断');
});

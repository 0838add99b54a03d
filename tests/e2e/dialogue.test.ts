/*
 * Writes a dialogue of three speakers on the canvas, removes one of them, and checks that the
 * order sent to the gateway matches the text and cast on the screen. The setup logs in, makes a
 * series with characters and recordings, and writes the canvas to the disk before the page is
 * loaded again and opens it. Recordings are followed by their size: each voice has its own length,
 * so the bytes found in the storage double tell whose voice was sent, and in which place.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { tone } from '../doubles';
import { doubles, main, openStudio } from './openStudio';

/** That of the page. */
declare const appBridge: AppBridge;

/** Who speaks, with the length of their recording by which it is known again. */
const VOICES = { 船长: 6, 女孩: 7, 老周: 8 };

openStudio(async () => {
  const model = { type: 'voice-clone', model_id: 'indextts2-mc', display_name: 'Dialogue' };
  doubles.hosted.table('ai_models').set([{ ...model, tags: [], sort_order: 1, enabled: true }]);
});
beforeAll(async () => {
  await main.evaluate((user) => appBridge.account.supabaseLogin(user), doubles.hosted.user);
  await makeSeries();
  // The series was made through the bridge and the disk, behind the back of the page, which has to
  // load anew to show its card.
  await main.page.reload();
  await main.click('.project-card ::-p-text(Harbour)');
  await main.click('button ::-p-text(画布)');
  await main.click('[role="tab"] ::-p-text(画布)');
  await main.click('.react-flow__node[data-id="talk"]');
});

/** A series whose characters have voices, all but one, with an empty dialogue on the canvas of its episode. */
async function makeSeries(): Promise<void> {
  const made = await main.evaluate(() =>
    appBridge.project.create({
      topic: 'Harbour',
      projectType: 'short-drama',
      seriesMode: 'multi',
      episodeCount: 1,
    }),
  );
  // The bridge reports failure in its answer instead of throwing. Thrown here, a failed setup is
  // named at once and does not surface later as a missing element.
  if (!made.success) throw new Error(made.error);
  const { id: projectId, episodes = [] } = made.data;
  const folder = join(doubles.home, '.tessaloom/projects', projectId);
  for (const [name, seconds] of Object.entries(VOICES)) {
    const recording = join(folder, 'assets/audio', `${seconds}.wav`);
    mkdirSync(dirname(recording), { recursive: true });
    writeFileSync(recording, tone(seconds));
    // The length names everything that belongs to a voice: 6 gives 6.wav and the character c6.
    const sourcePath = `asset://${projectId}/audio/${seconds}.wav`;
    const answer = await main.evaluate(
      async (ask) => {
        const saved = await appBridge.series.saveCharacter(ask);
        // 老周 is saved without importing a voice, so that the test can give him one by hand. His
        // recording lies among the assets all the same, where the test picks it as 8.wav.
        return ask.name === '老周'
          ? saved
          : appBridge.series.importCharacterReferenceAudio({ ...ask, source: 'manual' });
      },
      { projectId, id: `c${seconds}`, characterId: `c${seconds}`, name, sourcePath },
    );
    if (!answer.success) throw new Error(answer.error);
  }
  // Written straight into the workspace of the first episode; the id is what the setup uses to
  // find the node on the canvas.
  const talk = { id: 'talk', type: 'aiMultiDialogue', position: { x: 0, y: 0 }, data: { label: 'Talk' } };
  writeFileSync(
    join(folder, episodes[0]!.workspacePath, 'canvas.json'),
    JSON.stringify({ nodes: [talk], edges: [] }),
  );
}

test('a dialogue of three voices is ordered as it stands on the screen after one speaker has left', async () => {
  const { keyboard } = main.page;
  const script = '.script-editor textarea';
  // The first Enter takes the offered name, the second ends the line. Without the wait, the first
  // could come before the list is there.
  const say = async (name: string, words: string) => {
    await keyboard.type(`@${name}`);
    await main.waitFor(`[role="option"] ::-p-text(${name})`);
    await keyboard.press('Enter');
    await keyboard.type(` ${words}`);
    await keyboard.press('Enter');
  };
  await main.click('.node-panel ::-p-text(给角色选择参考音)');
  await main.click('[role="menuitem"] ::-p-text(老周)');
  await main.click('.asset-card__choose ::-p-text(8.wav)');
  await main.page.waitForSelector('[role="dialog"]', { hidden: true });

  await main.click(script);
  await say('船长', '最后一班，上船吧。');
  await say('女孩', '还赶得上吗？');
  await say('老周', '雨停之前都赶得上。');
  await say('女孩', '那走吧。');
  // Removing the first speaker takes his line out of the script, and those who stay are numbered
  // anew from s1: four lines become three, spoken by s1, s2 and s1.
  await main.click('.dialogue-panel__cast li:first-child button');
  await main.click('[role="dialog"] button ::-p-text(移除)');
  await main.page.waitForSelector('[role="dialog"]', { hidden: true });

  const shown = await main.page.$eval(script, (field) => (field as unknown as { value: string }).value);
  expect(shown).toBe('[s1] 还赶得上吗？\n[s2] 雨停之前都赶得上。\n[s1] 那走吧。');
  expect(await main.text('.dialogue-panel__cast')).toMatch(/^s1\s+女孩\s+s2\s+老周$/);
  await main.click('.node-panel__foot ::-p-text(生成对白)');

  await expect.poll(() => doubles.gateway.tasks.jobs).toHaveLength(1);
  const { body } = doubles.gateway.tasks.jobs[0]!;
  expect(body).toMatchObject({ model: 'indextts2-mc', prompt: shown });
  // The first entry carries the script, the others the recordings in the order of the speakers, so
  // the first voice belongs to s1.
  const [spoken, ...voices] = body.nodeInfoList as { fieldValue: string }[];
  expect(spoken?.fieldValue).toBe(shown);
  const recordings = voices.map(({ fieldValue }) => {
    // The path of the address, without its leading slash and with its escapes undone, is the key
    // under which the storage double holds the upload.
    const key = decodeURIComponent(new URL(fieldValue).pathname.slice(1));
    return doubles.storage.objects.get(key)!.bytes.length;
  });
  // Lengths of 7 and 8 seconds, in this order: the voice of the removed speaker is gone and the
  // other two have not changed places.
  expect(recordings).toEqual([tone(VOICES.女孩).length, tone(VOICES.老周).length]);
  await main.click('.node-panel__tabs ::-p-text(结果)');
  await main.waitFor('.node-panel .waveform-player');
});

/*
 * Takes a short drama series through its pages: a character with voice and picture, a change of
 * look, a review, and the episodes. The tests share one project and build on each other, as the
 * second edits the character of the first and the third counts it among three. The JSON files in
 * `folder` serve both ways: the tests read there what the page has stored, and write there to play
 * an agent working beside the user. The image requests recorded by the gateway double show what
 * was ordered.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import type { AppBridge } from '../../bridge';
import { gate, tone } from '../doubles';
import { doubles, main, openStudio } from './openStudio';

/** That of the page. */
declare const appBridge: AppBridge;

let folder: string;
// Adds to the settings that are there, so the rest of `newApi` survives. The voice's preview
// points at a recording served by the doubles, which the first test can hold back.
openStudio(async () => {
  const file = join(doubles.home, '.tessaloom/settings.json');
  const settings = JSON.parse(readFileSync(file, 'utf8'));
  const previewUrl = doubles.files.put('/voices/calm.wav', tone(8));
  settings.newApi = {
    ...settings.newApi,
    imageModel: 'image-1',
    ttsVoices: [{ id: 'calm', name: '沉稳女声', category: '旁白', previewUrl }],
  };
  writeFileSync(file, JSON.stringify(settings));
});
beforeAll(async () => {
  const made = await main.evaluate(() =>
    appBridge.project.create({ topic: '末班渡轮', projectType: 'short-drama', episodeCount: 2 }),
  );
  // The bridge reports failure as a value, so it is thrown here to stop the set-up with the real
  // reason.
  if (!made.success) throw new Error(made.error);
  folder = join(doubles.home, '.tessaloom/projects', made.data.id);
  // The project was made through the bridge and not by the page's own controls, so the page is
  // loaded anew before its card is looked for.
  await main.page.reload();
  await main.click('.project-card ::-p-text(末班渡轮)');
});

const goTo = (page: string) => main.click(`.series-navigator ::-p-text(${page})`);
/**
 * Reads from disk at each call and throws on a file that is missing or half written. Inside
 * `vi.waitFor` that only means another try.
 */
const read = (path: string) => JSON.parse(readFileSync(join(folder, path), 'utf8'));
const write = (path: string, content: object) =>
  writeFileSync(join(folder, path), JSON.stringify(content, null, 2));
/**
 * Types into what the field already holds and clears nothing: "9" typed after "27" leaves "279",
 * which a later test counts on.
 */
const type = async (selector: string, text: string) => {
  await main.click(selector);
  await main.page.keyboard.type(text);
};
/**
 * The prompts of all image requests so far, oldest first. A request sent as a form comes back as
 * its whole text, so it can be matched by a pattern but not compared as a prompt.
 */
const orders = () =>
  doubles.gateway.requests
    .filter(({ path }) => path.includes('/images/'))
    .map(({ body }) => body.toString())
    // With pictures they are forms.
    .map((text) => (text.startsWith('{') ? (JSON.parse(text).prompt as string) : text));

test('a character gets a profile, a voice and a picture while an agent changes its traits', async () => {
  await goTo('角色');
  await type('.series-page__add input', '沈知遥');
  await main.page.keyboard.press('Enter');
  await main.click('.series-card:has([title="沈知遥"]) [aria-label="编辑角色"]');
  await type('.character-editor [placeholder="例如：28 岁"]', '27');
  await main.click('[role="combobox"][aria-label="音色库"]');
  await main.click('[role="option"] ::-p-text(沉稳女声)');
  await main.waitFor('.chosen-sound ::-p-text(沉稳女声)');

  const card = 'characters/char-沈知遥.json';
  // Kept in order to write the card back complete, with only the traits changed.
  const stored = read(card);
  // Half written, nobody can read it; what the user has typed must outlast that.
  writeFileSync(join(folder, card), '{');
  // The page must have noticed the broken file before the whole one follows, or the two writes
  // could pass as one and the case would not be tried.
  await main.page.waitForFunction(() => !document.querySelector('.series-card [title="沈知遥"]'));
  write(card, { ...stored, fixedTraits: ['齐肩短发'] });
  await main.page.waitForFunction(() =>
    document.querySelector<HTMLTextAreaElement>('.character-editor textarea')?.value.includes('齐肩短发'),
  );
  await main.click('.tl-dialog__foot ::-p-text(生成锚点图)');
  await main.waitFor('.character-editor__sheet img[data-loaded]');

  // The recording is fetched first; meanwhile its user types on.
  const arriving = gate();
  // Yields nothing until the gate opens, so the saving lasts as long as the test needs.
  async function* recording() {
    await arriving.opened;
    yield tone(8);
  }
  doubles.files.disturb = ({ path }) => (path === '/voices/calm.wav' ? { body: recording() } : undefined);
  await main.click('.tl-dialog__foot ::-p-text(保存角色)');
  // Only when the saving shows is it certain that the next words are typed during it and not
  // before.
  await main.waitFor('.tl-dialog__foot ::-p-text(保存中)');
  await type('.character-editor [placeholder="例如：创业公司 CEO"]', '末班船员');
  arriving.open();
  await main.waitFor('.series-card:has([title="沈知遥"]) img[data-loaded]');
  // Retried, because the words typed during the saving may reach the disk later than the picture
  // appears.
  await vi.waitFor(() => expect(read(card)).toMatchObject({ identity: '末班船员' }));
  expect(read(card)).toMatchObject({
    age: '27',
    fixedTraits: ['齐肩短发'],
    anchorStatus: 'ready',
    voiceStatus: 'ready',
    sourceVoiceId: 'calm',
  });
  // One order in all, with the age from the user and the trait from the agent's file. `[\s\S]+`
  // also spans line breaks, which a plain dot would not.
  expect(orders()).toEqual([expect.stringMatching(/27-year-old [\s\S]+齐肩短发/)]);
});

test('with short hair the face stays, and so do the words of its user', async () => {
  const prompt = '.character-editor [aria-label="提示词"]';
  const edit = () => main.click('.series-card:has([title="沈知遥"]) [aria-label="编辑角色"]');
  const promptNow = () => main.page.$eval(prompt, (area) => (area as HTMLTextAreaElement).value);
  await edit();
  // The traits stand one to a line, so a line break and new words at the end make a second entry
  // in `fixedTraits`.
  await main.page.focus('.character-editor__traits');
  await main.page.keyboard.press('End');
  await main.page.keyboard.type('\n耳后一颗痣');
  await main.click('.tl-dialog__foot ::-p-text(保存角色)');
  await vi.waitFor(() =>
    expect(read('characters/char-沈知遥.json').fixedTraits).toEqual(['齐肩短发', '耳后一颗痣']),
  );

  // Still the picture without the mole.
  await edit();
  await main.waitFor('.picture-slot__picture img');
  await main.page.focus(prompt);
  await main.page.keyboard.type('微笑。');
  // The age now reads 279. The prompt was edited by hand just before, so a change in the form must
  // not write over it.
  await type('.character-editor [placeholder="例如：28 岁"]', '9');
  expect(await promptNow()).toContain('微笑。');
  await main.click('.tl-dialog__foot ::-p-text(生成锚点图)');
  // The same words again would be for another face.
  await main.page.waitForFunction(() => !document.querySelector('.picture-slot__picture'));
  expect(orders().at(-1)).toMatch(/微笑。[\s\S]+耳后一颗痣[\s\S]+keep the face/);
  // Rewriting drops the user's words and builds the prompt from the fields again, which is why the
  // odd age turns up in it.
  await main.click('.character-editor ::-p-text(按设定重写)');
  expect(await promptNow()).toContain('279-year-old');
  await main.click('.tl-dialog__foot ::-p-text(保存角色)');
  // A prompt that merely follows from the fields is not stored with the character.
  await vi.waitFor(() => expect(read('characters/char-沈知遥.json').anchorPrompt).toBeUndefined());
});

test('after a change of the look each missing picture is ordered once, and in the new one', async () => {
  // Two characters without a picture, written as files. With the one from the tests above that
  // makes three, of which two are missing.
  for (const name of ['陈伯', '阿泽']) {
    write(`characters/char-${name}.json`, { id: `char-${name}`, name, role: 'supporting' });
  }
  await goTo('视觉规范');
  await main.click('[role="combobox"][aria-label="视觉风格"]');
  await main.click('[role="option"] ::-p-text(动漫)');
  await main.click('.editor-page__head ::-p-text(保存)');
  // The new style must be on disk before pictures are ordered, since the test expects them in it.
  await vi.waitFor(() => expect(read('visual-spec.json').style).toBe('anime'));

  // Marks where this test's orders begin, so those of the earlier tests are left out.
  const before = orders().length;
  await goTo('系列总览');
  await main.waitFor('.series-stock ::-p-text(补全缺失角色锚点（2）)');
  // Both clicks happen within one script in the page, with no pause for a redraw to disable the
  // button. Two clicks sent from the test would leave such a pause.
  await main.evaluate(() => {
    const button = document.querySelector<HTMLElement>('.series-stock__foot button');
    button?.click();
    button?.click();
  });
  await main.waitFor('.series-stock ::-p-text(3/3 就绪)');
  const ordered = orders().slice(before);
  // The orders may arrive in either sequence, hence the sorting. A picture ordered twice would
  // show as a name too many.
  expect(ordered.map((prompt) => /Character: ([^,]+)/.exec(prompt)?.[1]).sort()).toEqual(['阿泽', '陈伯']);
  for (const prompt of ordered) expect(prompt).toMatch(/^Modern anime illustration/);
});

test('a review leads to what is missing, and does not find it again', async () => {
  write('locations/loc-pier.json', {
    id: 'loc-pier',
    name: '渡口',
    timeVariants: [{ id: 'night', label: '夜', anchorStatus: 'missing' }],
  });
  // Must match the page's wording exactly, as the same text is later used to show that the finding
  // is gone.
  const finding = '场景 渡口 的 夜 变体缺少锚点图';
  await goTo('系列总览');
  await main.click('.series-continuity__actions ::-p-text(检查连贯性)');
  await main.click('[role="tab"] ::-p-text(场景)');
  await main.waitFor(`.series-finding ::-p-text(${finding})`);
  await main.click('.series-finding ::-p-text(前往修改)');
  await main.waitFor('[data-wanted] [title="渡口"]');
  await main.click('.series-card ::-p-text(生成锚点图)');
  await main.waitFor('.series-card img[data-loaded]');
  // The latest image request is the one for the pier; its size is upright, 720 wide and 1280 high.
  const { body } = doubles.gateway.requests.findLast(({ path }) => path.includes('/images/'))!;
  expect(JSON.parse(body.toString()).size).toBe('720x1280');

  await goTo('系列总览');
  // The old finding stays until the next check, so its disappearance below is due to that check
  // and not to the change of page.
  await main.waitFor(`.series-finding ::-p-text(${finding})`);
  await main.click('.series-continuity__actions ::-p-text(检查连贯性)');
  // The function runs in the page and cannot see the test's variables, so the finding is handed
  // over as an argument.
  await main.page.waitForFunction((text) => !document.body.textContent?.includes(text), {}, finding);
  expect(JSON.stringify(read('continuity-issues.json'))).not.toContain(finding);
  await main.click('.series-episode ::-p-text(EP02)');
  await goTo('分集');
  await main.waitFor('.series-navigator__episode [aria-current] ::-p-text(EP02)');
  const project = read('project.json');
  expect(project.activeEpisodeId).toBe('ep-002');
  // Agents name the episodes there.
  write('project.json', { ...project, episodes: [{ ...project.episodes[0], title: '雾里的船' }] });
  // The title came by way of the file alone, so the page must have picked it up with no reload or
  // press.
  await main.waitFor('.series-navigator__episode ::-p-text(雾里的船)');
});

/*
 * Opens the pages and tool windows of the studio one by one and expects `findFaults` to find
 * nothing in them, then works the canvas by keyboard. Projects, chat, canvas and script are laid
 * down once before the tests, and all the tests share that one main window. Many rows of the page
 * table go on from where the row before has stopped, so neither their order nor the setup can be
 * changed freely.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { TOOL_OPENERS } from '../../common/toolWindows';
import { publishTemplates } from '../doubles/templates';
import { fillChat } from '../fillChat';
import { addProjects } from './addProjects';
import { findFaults } from './findFaults';
import { doubles, main, openStudio, studio } from './openStudio';

/** That of the page. */
declare const appBridge: AppBridge;

// The first row of the table waits for both a banner and a template card, so there must be some of
// each to serve.
openStudio(async () => {
  await publishTemplates(doubles);
  const banner = { subtitle: '一张照片就够', link_target: 'motion-replicate' };
  doubles.hosted.table('home_banners').set([
    { ...banner, id: 'b1', title: '动作复刻', sort_order: 1 },
    { ...banner, id: 'b2', title: '新模板', sort_order: 2 },
  ]);
});
beforeAll(async () => {
  await main.evaluate((user) => appBridge.account.supabaseLogin(user), doubles.hosted.user);
  // Ferry is the series that the rows from "series" to "locations" walk through. It is made before
  // `addProjects`, whose reload then shows both projects.
  await main.evaluate(() =>
    appBridge.project.create({ topic: 'Ferry', projectType: 'short-drama', episodeCount: 2 }),
  );
  const [id = ''] = await addProjects(main, 'Harbour');
  fillChat(doubles.home, id, 2);
  const folder = join(doubles.home, '.tessaloom/projects', id);
  const nodes = [
    { id: 'fog', type: 'aiImage', position: { x: 0, y: 0 }, data: { label: 'Fog' } },
    { id: 'pier', type: 'image', position: { x: 400, y: 0 }, data: { label: 'Pier' } },
  ];
  // This one link is the edge that the "canvas" row waits for, and the one that the last test
  // takes away.
  const edges = [{ id: 'link', source: 'fog', target: 'pier' }];
  writeFileSync(join(folder, 'canvas.json'), JSON.stringify({ nodes, edges }));
  // A heading, a list and a table, so that the "document" row has more than plain paragraphs to
  // check; its room is the heading.
  writeFileSync(
    join(folder, 'script.md'),
    '# Fog\n\n- one\n\n| Shot | Scene |\n| --- | --- |\n| 1 | Pier |\n',
  );
});

const memory = '.top-bar ::-p-text(记忆)';
const storage = '.centred-page__entry ::-p-text(数据存储)';
const library = '.top-bar ::-p-text(剪辑素材库)';
const skills = '.top-bar [aria-label="技能市场"]';
const settings = '.top-bar [aria-label="设置"]';
const feeds = '.top-bar ::-p-text(灵感库)';
/**
 * Bound to the overlay page, since the project's own pages have tabs too, as the "assets" row
 * shows.
 */
const tab = (text: string) => `.overlay-page [role="tab"] ::-p-text(${text})`;
const sidebar = (text: string) => `.project-sidebar ::-p-text(${text})`;

// The doors are clicked in turn, then the room must appear. "canvas" to "document" have no door
// into a project: they rely on "talk" having opened Harbour. In the same way "series bible" to
// "locations" rely on "series" having opened Ferry, and "character" needs the cards of
// "characters". Such a row fails when it is run alone.
test.each<[name: string, doors: string[], room: string]>([
  ['home', [], '.home-page:has(.home-banner) .template-card'],
  ['new project', ['.project-grid__create'], '[role="dialog"] [role="radio"]'],
  ['template', ['.template-card [aria-label="海上列车"]'], '.canvas-template-preview__strip'],
  ['talk', ['.project-card ::-p-text(Harbour)'], '.chat-list'],
  ['canvas', [sidebar('画布')], '.react-flow__edge'],
  ['node', ['[data-id="fog"]'], '.react-flow__node.selected'],
  ['assets', [sidebar('素材')], '[role="tablist"]'],
  ['stock', ['[role="tab"] ::-p-text(Pexels)'], '.stock-card'],
  ['document', ['.project-documents ::-p-text(创意脚本)'], '.ProseMirror h1'],
  ['series', ['.top-bar__home', '.project-card ::-p-text(Ferry)', sidebar('系列总览')], '.series-overview'],
  ['series bible', [sidebar('系列设定')], '.ProseMirror h1'],
  ['visual spec', [sidebar('视觉规范')], '.visual-spec'],
  ['characters', [sidebar('角色')], '.series-card'],
  ['character', ['.series-card [aria-label="编辑角色"]'], '.character-editor'],
  ['locations', [sidebar('场景')], '.series-page__add'],
  ['settings', [settings], '.settings-section'],
  ['browser helper', [settings, '::-p-text(设置教程)'], '.browser-setup'],
  ['introduction', [settings, '::-p-text(新手引导)'], '.dependency-card'],
  ['reports', [feeds], '.reports'],
  ['articles', [feeds, '.reader-nav ::-p-text(全部)'], '.entry-open'],
  ['article', [feeds, '.reader-nav ::-p-text(全部)', '.entry-open'], '.reading'],
  ['feeds to discover', [feeds, tab('发现')], '.overlay-page h2'],
  ['tasks', [memory], '.media-tasks__bar'],
  ['schedules', [memory, '.centred-page__entry ::-p-text(定时任务)'], '.settings-section h2'],
  ['storage', [memory, storage], '.storage-legend'],
  ['old talks', [memory, storage, tab('数据库信息'), '::-p-text(原始 SQL)'], '.session-thread'],
  ['logs', [memory, storage, tab('AI 诊断日志')], '.overlay-page [role="switch"]'],
  ['personas', [memory, '.centred-page__entry ::-p-text(人设管理)'], '.persona-panel'],
  ['effects', [library], '.effect-card'],
  ['fonts', [library, tab('字体')], '.font-card'],
  ['sounds', [library, tab('音效')], '.sound-row'],
  ['voices', [library, tab('音色')], '.voice-row'],
  ['skills', [skills], '.skill-card'],
  ['instructions', [skills, '.agent-card'], '.agent-dialog .ProseMirror h1'],
  ['skills to install', [skills, tab('发现技能')], '.skill-card'],
  ['tools', ['.top-bar ::-p-text(小工具市场)'], '.tools-marketplace__tool'],
  ['account', ['.status-bar__account'], '.account-dashboard'],
])('nothing on the page "%s" keeps anybody out', async (_, doors, room) => {
  for (const door of doors) await main.click(door);
  await main.waitFor(room);
  // Checked while the room is still open; the loop below closes it for the next row.
  expect(await findFaults(main)).toEqual([]);
  // Escape leaves the innermost thing.
  const over = '[role="dialog"], .overlay-page';
  // Counts the open layers, presses Escape once and waits until there are fewer. A dialog over an
  // overlay page goes from 2 to 1 to 0, while a room that is neither skips the loop. Without the
  // wait, a second Escape could reach a layer that is already closing.
  for (let left = await main.page.$$(over); left.length > 0; left = await main.page.$$(over)) {
    await main.page.keyboard.press('Escape');
    await main.page.waitForFunction(
      (selector, count) => document.querySelectorAll(selector).length < count,
      {},
      over,
      left.length,
    );
  }
});

test.each(TOOL_OPENERS)('nothing in the window of "$route" keeps anybody out', async ({ route, opener }) => {
  // `void` drops the promise, so that `evaluate` neither waits for the opener nor has to carry its
  // result out of the page.
  await main.evaluate((name) => void appBridge.tools[name](), opener);
  const window = await studio.window(`/${route}`);
  await window.waitFor('h1');
  expect(await findFaults(window)).toEqual([]);
  await window.close();
});

// The steps form one chain, in which each key acts on what the one before has focused. The waits
// between them are needed because the focus may move a moment after the key.
test('without a mouse: from part to part of the window, nodes are parted, and the focus is never lost', async () => {
  const { page } = main;
  const { keyboard } = page;
  // Holds when the element itself has the focus, as a node does, or something inside it, as in a
  // panel.
  const isIn = (selector: string) => page.waitForSelector(`${selector}:focus, ${selector} :focus`);
  await main.click('.top-bar__home');
  await main.click('.project-card ::-p-text(Harbour)');
  await main.click(sidebar('画布'));
  await main.waitFor('.react-flow__edge');

  // Focus is set by script here and at a few later steps, in place of tabbing to the spot; what
  // follows is done by key.
  await page.focus('[data-id="fog"]');
  await keyboard.press('Enter');
  await main.waitFor('.node-panel');
  await keyboard.press('F6');
  await isIn('.node-panel');
  // The button vanishes together with its panel, and a browser would drop the focus to the body.
  // The wait for `.right-panel` below proves that it was handed on.
  await page.focus('.node-panel__head [aria-label="关闭"]');
  await keyboard.press('Enter');
  await page.waitForSelector('.node-panel', { hidden: true });
  // What has taken its place.
  await isIn('.right-panel');

  // F6 with Shift goes back from the panel to the canvas, and there to the node that was left.
  await keyboard.down('Shift');
  await keyboard.press('F6');
  await isIn('[data-id="fog"]');
  await keyboard.up('Shift');
  // Pier is the target of the link, and the menu is opened from it by key, so the focus has to
  // come back to it at the end.
  await page.focus('[data-id="pier"]');
  await keyboard.down('Shift');
  await keyboard.press('Enter');
  await keyboard.up('Shift');
  await keyboard.press('ContextMenu');
  await isIn('[role="menuitem"]');
  await keyboard.press('ArrowDown');
  // The menu moves on a moment after the key.
  await page.waitForFunction(() => document.activeElement?.textContent === '断开：Fog → Pier');
  // Pressed once the entry that parts Fog and Pier is known to have the focus; any sooner and
  // Enter could set off another entry.
  await keyboard.press('Enter');
  // The canvas was given a single edge, so none being left means that this link is gone.
  await page.waitForSelector('.react-flow__edge', { hidden: true });
  await isIn('[data-id="pier"]');
});

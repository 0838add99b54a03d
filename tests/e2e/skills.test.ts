/*
 * Shows that what is changed in the skill market reaches the agents' next requests without a
 * restart. One test installs a skill, has it loaded in a chat and then offers an update that
 * fails; the other edits the researcher's instruction, resets it and edits it again. The evidence
 * comes from the chat double, whose reply functions record the messages they are sent. The second
 * test needs the project that the first one opened, since its chat is used there.
 */
import { beforeAll, expect, test } from 'vitest';
import { messageText } from '../doubles';
import { addProjects } from './addProjects';
import { doubles, main, openStudio } from './openStudio';

openStudio();
beforeAll(async () => {
  await addProjects(main, 'Harbour');
});

const openMarket = async (tab: string) => {
  await main.click('[aria-label="技能市场"]');
  await main.click(`[role="tab"] ::-p-text(${tab})`);
};
const leave = () => main.click('.centred-page__head [aria-label="返回"]');
const say = async (text: string) => {
  await main.type('.composer__text:enabled', text);
  await main.click('.composer__send.tl-button--primary:enabled');
};
/**
 * Matches words anywhere in any skill card, so it serves for buttons and notes as well as names,
 * but does not tell one card from another.
 */
const card = (name: string) => `.skill-card ::-p-text(${name})`;

test('a skill is installed, used by an agent at once, kept by a broken update, and removed', async () => {
  const { chat } = doubles.gateway;
  await openMarket('发现技能');
  await main.waitFor(card('短剧节奏师'));
  // Narrows the list first, because the install button is then looked for by its words alone.
  await main.type('.centred-page .search-field input', '节奏');
  await main.click(card('安装'));
  await main.waitFor(card('已安装'));
  await leave();

  await main.click('.project-card ::-p-text(Harbour)');
  // Filled by the second reply, which is chosen by the skill's heading in the last message. That
  // message is what `load_skill` gave back.
  let loaded = '';
  const load = { name: 'load_skill', arguments: { name: 'drama-pace' } };
  chat.reply({ last: '查一查节奏' }, { toolCalls: [load] });
  chat.reply({ last: '# 短剧节奏师' }, ({ messages }) => {
    loaded = messageText(messages.at(-1)!.content);
    return { text: '第一集要更快。' };
  });
  await say('查一查节奏');
  await main.waitFor('.chat-list ::-p-text(第一集要更快。)');
  expect(loaded).toContain('三秒钩子');

  const table = doubles.hosted.table('skill_registry');
  // The file is called a zip but holds a scrap of HTML, so the download works and the unpacking
  // cannot.
  const broken = doubles.files.put('/broken.zip', '<html>');
  table.set([{ ...table.rows[0], version: '2.2.0', zip_url: broken }]);
  await openMarket('发现技能');
  await main.click(card('更新 v2.1.0 -> v2.2.0'));
  await main.waitFor(card('安装失败：服务的回答无法识别'));
  await main.click('[role="tab"] ::-p-text(我的技能)');
  // The failed update must leave the installed version in place, still at 2.1.0.
  await main.waitFor(card('自行安装 · v2.1.0'));
  await main.click('.skill-card [aria-label="卸载"]');
  await main.click('[role="dialog"] .tl-button--danger');
  await main.waitFor('.skill-section__empty');
  await leave();
});

test("a changed instruction is in the agent's next request, and a reset takes it out again", async () => {
  const { chat } = doubles.gateway;
  const asked: string[] = [];
  // Records the first message of each of the researcher's requests, where its instruction stands.
  chat.replyAlways({ tool: 'commit_plan_artifact' }, ({ messages }) => {
    asked.push(messageText(messages[0]!.content));
    return { text: '查好了。' };
  });
  // Runs one whole delegation: the main agent hands the text on, the researcher answers, and its
  // answer prompts the closing words. Those contain `text`, so each call needs a different one, or
  // the wait would be met by an earlier answer in the list. Returns the instruction that was sent
  // last.
  const research = async (text: string) => {
    const delegate = { name: 'agent-researcher', arguments: { prompt: text } };
    chat.reply({ last: text, tool: 'agent-researcher' }, { toolCalls: [delegate] });
    chat.reply({ last: '查好了。', tool: 'agent-researcher' }, { text: `${text}：完成` });
    await say(text);
    await main.waitFor(`.chat-list ::-p-text(${text}：完成)`);
    return asked.at(-1);
  };
  // The sentence is absent at first, so finding it later is due to the edit.
  expect(await research('调研港口')).not.toContain('只引用渔民说的话');

  await openMarket('我的技能');
  await main.click('.agent-card ::-p-text(调研员)');
  await main.click('.agent-dialog .ProseMirror h1');
  await main.page.keyboard.press('End');
  await main.page.keyboard.type('只引用渔民说的话');
  // The large view first, then the dialog, which keeps the text.
  await main.click('.agent-dialog ::-p-text(展开编辑)');
  await main.page.keyboard.press('Escape');
  await main.waitFor('.agent-dialog ::-p-text(展开编辑)');
  // No save button is pressed: closing the dialog is enough to keep the text, as the mark on the
  // card shows.
  await main.page.keyboard.press('Escape');
  await main.waitFor('.agent-card ::-p-text(已自定义)');
  await leave();
  expect(await research('调研渔船')).toContain('只引用渔民说的话');

  await openMarket('我的技能');
  await main.click('.agent-card ::-p-text(调研员)');
  await main.click('.agent-dialog ::-p-text(恢复默认)');
  // The reset takes effect only after this second press.
  await main.click('.agent-dialog .tl-button--primary');
  // Waits for the card to lose its mark, so the next request is not sent before the reset is done.
  await main.page.waitForFunction(() => !document.querySelector('.agent-card__own'));
  await leave();
  expect(await research('调研渔网')).not.toContain('只引用渔民说的话');

  // The window goes with the dialog in it.
  await openMarket('我的技能');
  await main.click('.agent-card ::-p-text(调研员)');
  await main.click('.agent-dialog .ProseMirror h1');
  await main.page.keyboard.press('End');
  await main.page.keyboard.type('先问船长');
  // Reloads right after the typing, with the dialog still open, so the text must be kept without
  // the dialog ever being closed.
  await main.page.reload();
  await openMarket('我的技能');
  await main.click('.agent-card ::-p-text(已自定义)');
  await main.waitFor('.agent-dialog .ProseMirror ::-p-text(先问船长)');
});

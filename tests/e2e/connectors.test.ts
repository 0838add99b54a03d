/*
 * Plays a chat on the double of Telegram against a running studio: the settings page switches the
 * connector on and admits the sender, then messages travel in and answers are read back from the
 * double. The two tests share one studio, one window and one chat. The second relies on what the
 * first leaves behind, a connected platform and a chat bound to Harbour, so it cannot run alone or
 * first.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { addProjects } from './addProjects';
import { doubles, main, openStudio } from './openStudio';

openStudio();
beforeAll(async () => {
  await addProjects(main, 'Harbour');
});

const card = 'article[aria-label="Telegram"]';
/**
 * Looks at the newest text only and tries again until it fits. While nothing has been sent, at(-1)
 * is undefined, the assertion throws and the wait goes on.
 */
const heard = (text: string | RegExp) =>
  vi.waitFor(() => expect(doubles.telegram.texts().at(-1)).toMatch(text));

test('a talk from a chat, from the bot’s token to the reply', async () => {
  const { telegram, gateway } = doubles;
  await main.click('[aria-label="设置"]');
  await main.click('.centred-page__nav ::-p-text(连接器)');
  await main.type(`${card} input`, telegram.token);
  await main.click(`${card} [role="switch"]`);
  await main.waitFor(`${card} ::-p-text(已连接)`);

  telegram.write({ text: '/whoami' });
  // The user comes back from her phone.
  await vi.waitFor(async () => {
    // Sent again at each try, because the message may arrive after an earlier focus event has
    // passed.
    await main.evaluate('dispatchEvent(new Event("focus"))');
    expect(await main.page.$(`${card} .sender`)).not.toBeNull();
  });
  await main.click(`${card} .sender`);
  await main.click('.settings-panel__save button');
  await main.waitFor('.settings-panel__save ::-p-text(已保存)');

  telegram.write({ text: '/project list' });
  await heard('1. Harbour');
  telegram.write({ text: '/project bind 1' });
  await heard('已绑定到「Harbour」');
  // The answers are laid ready before the message that calls for them. The second asks for a
  // confirmation, so the closing text is heard only after the reply given in the window.
  gateway.chat.reply(
    { tool: 'agent-researcher' },
    { toolCalls: [{ name: 'confirm_creative_choices', arguments: { message: '哪一种灯光？' } }] },
    { text: '那就暖光。' },
  );
  telegram.write({ text: '拍一支港口的短片' });
  await heard('需要你的确认');
  await main.click('[aria-label="返回"]');
  await main.click('.project-card ::-p-text(Harbour)');
  await main.type('.interaction-bar textarea', '暖');
  await main.click('.interaction-bar button ::-p-text(回复并继续)');
  await heard('那就暖光。');
});

test('a platform that was away gets what it has missed, and is heard again', async () => {
  const { telegram, gateway } = doubles;
  // Small pieces with pauses keep the answer under way long enough for the platform to leave in
  // its middle.
  gateway.chat.reply(
    { tool: 'agent-researcher' },
    { text: '灯塔也有了。', stream: { letters: 1, pause: 500 } },
  );
  telegram.write({ text: '再来一座灯塔' });
  await heard('处理中');
  telegram.leave();
  await main.click('[aria-label="设置"]');
  await main.click('.centred-page__nav ::-p-text(连接器)');
  await main.waitFor(`${card} ::-p-text(连接错误)`);
  telegram.comeBack();
  await main.waitFor(`${card} ::-p-text(已连接)`);
  await heard('灯塔也有了。');
  // A fresh message shows that receiving works again too, and that the binding to Harbour has
  // outlived the absence.
  telegram.write({ text: '/current' });
  await heard('项目：Harbour');
});

import { spawn } from 'node:child_process';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { programFile } from '../e2e/startStudio';
import { startDoubles } from '.';
import { offerModels, playProductions } from './production';
import { publishTemplates } from './templates';

// Opens the studio on the stand-ins, in a home folder of its own, so that the whole of it can be seen without an account.
const doubles = await startDoubles();
playProductions(doubles);
offerModels(doubles.hosted);
await publishTemplates(doubles);
const { hosted, gateway, telegram, feishu } = doubles;
console.log(`
Create a project (开始创作), then type one of these:
  拍一支 10 秒的短片：海边的灯塔
  Make a 10-second film: a lighthouse by the sea
Approve each step (批准), then press 开始生成 (Start generating) on the canvas card, and 合成视频 (Render film) when the
first cut is there.

Chat with the studio: put the token ${telegram.token} into 设置 → 连接器 → Telegram, and ${telegram.anna.id} on its
list (白名单). What you type here then goes to the bot: /help, /project list, /project bind 1, a wish.
For Feishu the App ID is ${feishu.appId}, the App Secret ${feishu.appSecret}, and you are ${feishu.ben}.

Your work lies in ${doubles.home}/.tessaloom/projects until you quit (Ctrl+C).
An account, if you want one: ${hosted.user.email}, password "${hosted.user.password}". It follows some feeds (灵感库), and the
home page then shows the covers of its market. With it a photo can speak: create a 口播 project with one, and type
  做一条 10 秒的数字人口播视频：怎样睡得好

Each stand-in answers GET /__double/requests and takes scripted answers, for example:`);
const script = { match: { path: '/v1/chat/completions' }, answer: { status: 503 } };
console.log(`curl ${gateway.url}/__double/answer -d '${JSON.stringify(script)}'`);
const table = { name: 'home_banners', rows: [{ id: 'b1', title: 'Hello', sort_order: 1 }] };
console.log(`curl ${hosted.url}/__double/table -d '${JSON.stringify(table)}'`);
console.log(`curl ${feishu.url}/__double/write -d '${JSON.stringify({ text: '/help' })}'\n`);
// The collection also holds plain values such as the home folder, so only objects with a url are
// listed.
for (const service of Object.values(doubles)) {
  if (typeof service === 'object' && 'url' in service) console.log(`${service.name}: ${service.url}`);
}

telegram.onText = (text) => console.log(`\nTelegram: ${text}\n`);
feishu.onText = (text) => console.log(`\nFeishu: ${text}\n`);
// Blank lines are dropped, so pressing Enter alone sends nothing to the bot.
createInterface({ input: process.stdin }).on('line', (text) => text.trim() && telegram.write({ text }));

// Another home folder must not cost the right to open windows.
const display = process.env.XAUTHORITY ?? join(homedir(), '.Xauthority');
/**
 * Later entries win: the doubles' variables replace those of the same name from the shell.
 */
const env = { ...process.env, XAUTHORITY: display, ...doubles.env };
/**
 * Arguments given to this script are passed on to the studio. It gets no standard input, because
 * the readline above reads the terminal.
 */
const studio = spawn(process.execPath, [programFile, ...process.argv.slice(2)], {
  env,
  stdio: ['ignore', 'inherit', 'inherit'],
});
// Having a handler keeps this process alive after the signal, so that it can wait for the studio's
// exit and stop the doubles.
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  // On Windows Ctrl+C reaches both, and a signal from here would cut the studio off.
  process.on(signal, () => process.platform === 'win32' || studio.kill('SIGTERM'));
}
// The open readline would keep the process running, hence the explicit exit. A failing stop is
// printed and does not prevent it. A studio ended by a signal has a null code, which becomes 0.
studio.once('exit', async (code) => {
  await doubles.stop().catch((error) => console.log(`\n${error.message}`));
  process.exit(code ?? 0);
});

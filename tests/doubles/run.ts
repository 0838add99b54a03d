import { spawn } from 'node:child_process';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { programFile } from '../e2e/startStudio';
import { startDoubles } from '.';
import { playProductions } from './production';

// Opens the studio on the stand-ins, in a home folder of its own, so that the whole of it can be seen without an account.
const doubles = await startDoubles();
playProductions(doubles);
const { hosted, gateway } = doubles;
console.log(`
Create a project (开始创作), then type one of these:
  拍一支 10 秒的短片：海边的灯塔
  Make a 10-second film: a lighthouse by the sea
Approve each step (批准), then press 开始生成 (Start generating) on the canvas card, and 合成视频 (Render film) when the
first cut is there.

Your work lies in ${doubles.home}/.tessaloom/projects until you quit (Ctrl+C).
An account, if you want one: ${hosted.user.email}, password "${hosted.user.password}".

Each stand-in answers GET /__double/requests and takes scripted answers, for example:`);
const script = { match: { path: '/v1/chat/completions' }, answer: { status: 503 } };
console.log(`curl ${gateway.url}/__double/answer -d '${JSON.stringify(script)}'`);
const table = { name: 'home_banners', rows: [{ id: 'b1', title: 'Hello', sort_order: 1 }] };
console.log(`curl ${hosted.url}/__double/table -d '${JSON.stringify(table)}'\n`);
for (const service of Object.values(doubles)) {
  if (typeof service === 'object' && 'url' in service) console.log(`${service.name}: ${service.url}`);
}

// Another home folder must not cost the right to open windows.
const display = process.env.XAUTHORITY ?? join(homedir(), '.Xauthority');
const env = { ...process.env, XAUTHORITY: display, ...doubles.env };
const studio = spawn(process.execPath, [programFile, ...process.argv.slice(2)], { env, stdio: 'inherit' });
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  // On Windows Ctrl+C reaches both, and a signal from here would cut the studio off.
  process.on(signal, () => process.platform === 'win32' || studio.kill('SIGTERM'));
}
studio.once('exit', async (code) => {
  await doubles.stop().catch((error) => console.log(`\n${error.message}`));
  process.exit(code ?? 0);
});

/*
 * Calls the studio's bridge directly, mostly past the buttons, and prints the answers, the files
 * and the child processes for a person to compare. It closes and reopens the preview, cancels a
 * render under way, goes through the output formats and ends with odd orders. All of it happens to
 * one project, one step after the other.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, writeFileSync, readFileSync, readdirSync, existsSync, statSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { startStudio } from './startStudio';
const out = '/tmp/rv5/shots/';
const home = mkdtempSync('/tmp/rv5/home-');
const studio = await startStudio({ home });
const main = await studio.window();
const shot = (n: string) => main.screenshot(out + n + '.png');
const sleep = (ms: number) => new Promise((r) => setTimeout(r, ms));
/**
 * Keeps the processes whose parent is the studio itself; grandchildren are not listed.
 */
const clis = () => execFileSync('sh', ['-c', `ps -eo pid,ppid,args | awk '$2==${studio.process.pid}' | grep -v "ps -eo" | cut -c1-130 || true`]).toString().trim();
/**
 * Walks the dotted path inside the page: `zeravuraru.studio.open` takes three steps from
 * `appBridge` and calls what it finds there. Payload and answer cross between the processes, so
 * both must be plain data.
 */
const ask = (path: string, payload: unknown) => main.evaluate(async (p, x) => { let f: any = (globalThis as any).appBridge; for (const k of p.split('.')) f = f[k]; return f(x); }, path, payload);
const previewOf = async () => ((await (studio as any).browser.pages()) as any[]).filter((p) => /localhost:3[12]/.test(p.url()));
try {
  const id = ((await ask('project.create', { topic: 'Harbour' })) as any).data.id;
  const dir = join(home, '.tessaloom/projects', id);
  await main.page.reload();
  await main.click('.project-card ::-p-text(Harbour)');
  console.log(await ask('zeravuraru.studio.open', { projectId: id }));
  await sleep(2000);
  let [p] = await previewOf();
  await p.screenshot({ path: out + '12-studio.png' });
  console.log(clis());
  await p.close();
  const t0 = Date.now();
  // Asked right after the page was closed, without a pause, so that the reopening meets whatever
  // the closing has not finished yet.
  console.log('reopen at once', await ask('zeravuraru.studio.open', { projectId: id }), Date.now() - t0);
  await sleep(2500);
  console.log('previews now', (await previewOf()).map((x) => x.url())); console.log(clis());
  // crash of preview
  console.log(await ask('zeravuraru.studio.open', { projectId: id }));
  await sleep(500);
  // render closes studio
  const r = ask('zeravuraru.render', { projectId: id, fps: 60, quality: 'high' });
  // `r` was not awaited, so the previews and processes are counted while the render may still be
  // going.
  await sleep(1500); console.log('during render previews', (await previewOf()).length); console.log(clis());
  // Arguments are evaluated from left to right: the cancel is answered, then the render settles,
  // and after that the folder is read.
  console.log(await ask('zeravuraru.cancel', undefined), await r, readdirSync(join(dir, 'exports')), clis());
  // Every format is looked for under the same name, `final.mp4`. A sequence may be a folder there,
  // so the order makes folder and file take each other's place.
  for (const format of ['png-sequence', 'webm', 'png-sequence', 'mov', 'mp4']) {
    const t = Date.now();
    const a = await ask('zeravuraru.render', { projectId: id, fps: 5, format, quality: 'draft' });
    const f = join(dir, 'exports/final.mp4');
    console.log(format, Date.now() - t, JSON.stringify(a), statSync(f).isDirectory() ? readdirSync(f).length + ' ' + readdirSync(f)[0] : execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'format=format_name,duration:stream=codec_name,width,height', '-of', 'csv', f]).toString().replaceAll('\n', ' '), readdirSync(join(dir, 'exports')));
  }
  // The spread puts one odd value at a time into an order that is otherwise just the project's id.
  for (const wish of [{ format: 'gif' }, { quality: '--output=/tmp/rv5/evil' }, { fps: 0 }, { fps: '30' }, { fps: null }]) console.log(JSON.stringify(wish), JSON.stringify(await ask('zeravuraru.render', { projectId: id, ...wish })));
  console.log(JSON.stringify(await ask('zeravuraru.render', undefined)), JSON.stringify(await ask('zeravuraru.lint', { projectId: '..' })), JSON.stringify(await ask('zeravuraru.lint', { projectId: '.' })));
} catch (e) { console.log(e); await shot('error'); }
await studio.quit();
console.log(studio.output.slice(-6000));

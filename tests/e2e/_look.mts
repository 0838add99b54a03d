/*
 * Takes one project through the render dialog and the preview, and leaves screenshots and printed
 * timings for a person to look at; it asserts nothing. The page of the project is rendered as it
 * was made, then with a missing video, then with a broken script, and is put back before the
 * preview is opened. Each part starts from the state that the one before has left, so the order
 * matters.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, writeFileSync, readFileSync, readdirSync, existsSync, statSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { startStudio } from './startStudio';
const out = '/tmp/rv5/shots/';
/**
 * `mkdtempSync` makes just the last folder of the path, so `/tmp/rv5` has to exist beforehand.
 */
const home = mkdtempSync('/tmp/rv5/home-');
const studio = await startStudio({ home });
const main = await studio.window();
const shot = (n: string) => main.screenshot(out + n + '.png');
const sleep = (ms: number) => new Promise((r) => setTimeout(r, ms));
const ps = () => execFileSync('sh', ['-c', `ps -eo pid,ppid,args | grep -E "cli.js|headless|ffmpeg" | grep -v grep | grep -c ${home} || true`]).toString().trim();
/**
 * The shell and the first grep carry the searched words in their own command lines; `grep -v grep`
 * takes them out of the list.
 */
const clis = () => execFileSync('sh', ['-c', `ps -eo pid,ppid,args | grep -E "compositor/dist/cli.js" | grep -v grep | cut -c1-150 || true`]).toString().trim();
try {
  const id = await main.evaluate(async () => (await (globalThis as any).appBridge.project.create({ topic: 'Harbour' })).data.id);
  const dir = join(home, '.tessaloom/projects', id);
  console.log(execFileSync('du', ['-sh', join(dir, 'fonts')]).toString(), readdirSync(join(dir, 'fonts')));
  // The project was made through the bridge and not by the wizard; after the reload its card is
  // there to be clicked.
  await main.page.reload();
  await main.click('.project-card ::-p-text(Harbour)');
  await main.click('[aria-label="合成视频"]');
  // Taken early, to show the dialog while its checks may still be running; the next shot waits for
  // the pass.
  await sleep(300); await shot('3-dialog-a');
  await main.waitFor('.render-dialog__status--pass');
  await shot('3-dialog');
  let t0 = Date.now();
  await main.click('[role="dialog"] .tl-button--primary:enabled');
  await sleep(1200); await shot('4-queued');
  console.log(clis());
  const film = join(dir, 'exports/final.mp4');
  // Looks five times a second for up to a minute. If no film has come by then, `statSync` throws
  // and the run ends in the catch.
  while (!existsSync(film) && Date.now() - t0 < 60000) { await sleep(200); }
  console.log('film after', Date.now() - t0, statSync(film).size);
  await sleep(1000); await shot('5-done');
  await main.click('.status-bar__tasks'); await sleep(500); await shot('6-history'); await main.page.keyboard.press('Escape');
  // With `-ss` before `-i`, ffmpeg seeks in the film first and then writes the one frame found
  // there, so each still belongs to its second.
  for (const t of [0, 0.4, 0.7, 1, 3]) execFileSync('ffmpeg', ['-v', 'error', '-y', '-ss', String(t), '-i', film, '-frames:v', '1', out + `film-${t}.png`]);
  // missing media
  const page = readFileSync(join(dir, 'index.html'), 'utf8');
  // A string pattern replaces the first match alone, so one clip is added. `page` keeps the good
  // text for the later steps.
  writeFileSync(join(dir, 'index.html'), page.replace('</section>', '</section><video class="clip" id="v" muted src="assets/none.mp4" data-start="0" data-duration="2" data-track-index="2"></video>'));
  await main.click('[aria-label="合成视频"]');
  await main.waitFor('.render-dialog__status--danger, .render-dialog__status--warning, .render-dialog__status--pass');
  await sleep(300); await shot('7-missing');
  await main.click('[role="dialog"] .tl-button--primary:enabled'); await sleep(5000); await shot('8-missing-render');
  console.log(JSON.stringify(await main.evaluate(async () => (await (globalThis as any).appBridge.videoTasks?.list?.()) ?? Object.keys((globalThis as any).appBridge))).slice(0, 1500));
  // broken page
  writeFileSync(join(dir, 'index.html'), page.replace('const tl = gsap', 'const tl == gsap'));
  // A doubled equals sign after `const tl` is a syntax error, so the script that holds it does not
  // run at all.
  await main.click('[aria-label="合成视频"]');
  await main.waitFor('.render-dialog__status--danger, .render-dialog__status--warning, .render-dialog__status--pass');
  await sleep(300); await shot('9-broken');
  await main.click('[role="dialog"] .tl-button--primary:enabled'); await sleep(4000); await shot('10-broken-render');
  // The wait below accepts nothing but a pass, so the good page has to be back first.
  writeFileSync(join(dir, 'index.html'), page);
  // studio
  await main.click('[aria-label="打开 Zeravuraru Studio"]');
  await main.waitFor('.render-dialog__status--pass'); await shot('11-studio-dialog');
  t0 = Date.now();
  await main.click('[role="dialog"] .tl-button--primary:enabled');
  await main.page.waitForSelector('[role="dialog"]', { hidden: true });
  console.log('studio', Date.now() - t0);
  const pages = await (studio as any).browser.pages();
  for (const p of pages) console.log(p.url());
  // The preview is a page of the same browser, told from the studio's own by its localhost
  // address.
  const preview = pages.find((p: any) => p.url().includes('localhost'));
  await sleep(2500);
  await preview.screenshot({ path: out + '12-studio.png' });
  console.log(clis());
  await preview.close(); await sleep(1500); console.log('after close:', clis());
} catch (e) { console.log(e); await shot('error'); }
await studio.quit();
console.log(studio.output.slice(-5000));

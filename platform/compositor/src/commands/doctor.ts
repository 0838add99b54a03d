/*
 * Looks for what making films needs on this machine and in the current folder, and reports it as
 * lines or JSON. Each look is a function that returns a detail or throws, and `check` turns both
 * outcomes into the same kind of record. The looks run side by side, while the report keeps the
 * order in which they are listed. Only a failed check marked as needed changes the exit code.
 */
import { access, constants } from 'node:fs/promises';
import { join } from 'node:path';
import { readRegularText } from '../../../files';
import { checkSpeechModel } from '../../../speech';
import { gsapFiles } from '../assets';
import { declaredFamilies } from '../composition/fonts';
import { chooseEngine } from '../engine/chooseEngine';
import { messageOf } from '../Problem';
import { readArguments } from '../readArguments';
import { processesForMachine } from '../render/RenderPlan';
import { makeScratchFolder } from '../running';
import { runTool } from '../runTool';
import { speechModelFolder } from '../speechModelFolder';

interface Check {
  name: string;
  ok: boolean;
  /** Without it no film can be made. */
  needed: boolean;
  /**
   * What was found, or the reason for the failure when `ok` is false.
   */
  detail: string;
}

/** By format: what FFmpeg must be able to write. */
const ENCODERS = ['libx264', 'aac', 'libvpx-vp9', 'libopus', 'prores_ks', 'mjpeg', 'png'];

export async function run(args: string[]): Promise<number> {
  const { values } = readArguments(args, { json: { type: 'boolean', default: false } });
  const folder = process.cwd();
  // `check` catches what a look throws, so one failure cannot reject the whole list and hide the
  // other answers.
  const checks = await Promise.all([
    check('browser', true, async () => {
      const { name, program } = await chooseEngine(await makeScratchFolder());
      return `${program}, ${name}, up to ${processesForMachine()} side by side`;
    }),
    check('ffmpeg', true, async () => {
      const known = await runTool('ffmpeg', ['-encoders']);
      // The spaces matter: without them `png` would be found inside `apng`, and `aac` inside
      // longer encoder names.
      const missing = ENCODERS.filter((encoder) => !known.includes(` ${encoder} `));
      if (missing.length > 0) throw new Error(`FFmpeg cannot write ${missing.join(', ')}`);
      return (await runTool('ffmpeg', ['-version'])).split('\n')[0] ?? '';
    }),
    check('ffprobe', true, async () => (await runTool('ffprobe', ['-version'])).split('\n')[0] ?? ''),
    check('gsap', true, async () => {
      if (!gsapFiles().has('gsap.min.js')) throw new Error('The carried copy of GSAP is missing');
      return `${gsapFiles().size} files`;
    }),
    check('workspace', true, async () => {
      await access(folder, constants.W_OK);
      return folder;
    }),
    check('fonts', false, async () => {
      const css = await readRegularText(join(folder, 'fonts', 'font-face.css')).catch(() => undefined);
      if (css === undefined) throw new Error('This folder has no fonts/font-face.css');
      const families = declaredFamilies(css);
      return `${families.length} families`;
    }),
    check('speech model', false, async () => {
      // An unready model comes back as a value, not as a failure; it is thrown here so that its
      // reason becomes the detail.
      const model = await checkSpeechModel(await speechModelFolder());
      if (!model.ready) throw new Error(model.error);
      return model.resolvedModelPath;
    }),
  ]);
  // With fonts missing and everything needed present, `ok` stays true and the exit code is 0,
  // though the fonts line says "missing".
  const ok = checks.every(({ ok, needed }) => ok || !needed);
  const lines = checks.map(({ name, ok, detail }) => `${ok ? 'ok     ' : 'missing'}  ${name}: ${detail}`);
  process.stdout.write(
    values.json ? `${JSON.stringify({ ok, checks }, null, 2)}\n` : `${lines.join('\n')}\n`,
  );
  return ok ? 0 : 1;
}

/**
 * `look` is awaited inside the `try`; returned without waiting, its rejection would slip past the
 * `catch`.
 */
async function check(name: string, needed: boolean, look: () => Promise<string>): Promise<Check> {
  try {
    return { name, needed, ok: true, detail: await look() };
  } catch (error) {
    return { name, needed, ok: false, detail: messageOf(error) };
  }
}

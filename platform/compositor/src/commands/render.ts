/*
 * Turns the command line into one render of the current folder. Options arrive as text, are read
 * here as numbers or choices, and go to `renderFilm` with a printer for its progress lines.
 */
import { readArguments, readChoice, readNumberBetween } from '../readArguments';
import { FORMATS, QUALITIES } from '../render/RenderPlan';
import { renderFilm } from '../render/renderFilm';

export async function run(args: string[]): Promise<number> {
  const { values } = readArguments(args, {
    output: { type: 'string' },
    fps: { type: 'string', default: '30' },
    quality: { type: 'string', default: 'standard' },
    format: { type: 'string', default: 'mp4' },
    workers: { type: 'string', default: '1' },
  });
  // A fractional worker count is rounded down, 2.5 to 2; `fps` keeps its fraction.
  await renderFilm({
    folder: process.cwd(),
    output: values.output,
    fps: readNumberBetween('fps', values.fps, 1, 240),
    quality: readChoice('quality', values.quality, QUALITIES),
    format: readChoice('format', values.format, FORMATS),
    workers: Math.floor(readNumberBetween('workers', values.workers, 1, 64)),
    report: (line) => process.stdout.write(`${line}\n`),
  });
  return 0;
}

// `npm run bench [name]`: prints what the program costs, each figure with its aim. Figures of one line come from one run.
import { readdirSync } from 'node:fs';
import { join, relative } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Figure } from '../tests/figures';

const root = join(import.meta.dirname, '..');
/**
 * Any part of a path below the root will do, folder names included; with no argument nothing is
 * filtered out.
 */
const wanted = process.argv[2] ?? '';

for (const file of findBenchmarks(root)) {
  const name = relative(root, file);
  if (!name.includes(wanted)) continue;
  console.log(`\n${name}`);
  // Windows needs the file URL, since import would take the drive letter of a bare path for a
  // scheme. Benchmarks that were filtered out are never loaded.
  const { bench } = (await import(pathToFileURL(file).href)) as { bench(): Promise<Figure[]> };
  const figures = await bench();
  // Without figures this is -Infinity, which does no harm: the loop that pads with it then has no
  // rounds.
  const widthOf = (column: 'name' | 'value') => Math.max(...figures.map((figure) => figure[column].length));
  const [names, values] = [widthOf('name'), widthOf('value')];
  for (const { name, value, aim } of figures) {
    console.log(`  ${name.padEnd(names)}  ${value.padEnd(values)}  aim: ${aim}`);
  }
}
// Ends the run even where a benchmark has left a timer or a server open.
process.exit(0);

function findBenchmarks(folder: string): string[] {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    if (['node_modules', 'dist', '.git'].includes(entry.name)) return [];
    const path = join(folder, entry.name);
    if (entry.isDirectory()) return findBenchmarks(path);
    return entry.name.endsWith('.bench.ts') ? [path] : [];
  });
}

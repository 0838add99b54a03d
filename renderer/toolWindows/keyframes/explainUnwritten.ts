import type { TextValues } from '../../../common/text';

/** What an export says of frames that were not written, a line each ("Segment 3: …"): scenes with one reason stand together. */
export function explainUnwritten(lines: string, t: (key: string, values: TextValues) => string): string[] {
  const scenesOf = new Map<string, number[]>();
  for (const [, scene, reason = ''] of lines.matchAll(/^Segment (\d+): (.*)$/gm)) {
    scenesOf.set(reason, [...(scenesOf.get(reason) ?? []), Number(scene)]);
  }
  if (scenesOf.size === 0) return lines ? [lines] : [];
  return [...scenesOf].map(([reason, scenes]) =>
    t('keyframes.unwritten', { count: scenes.length, reason, scenes: joinRuns(scenes) }),
  );
}

/** "1–3, 7" */
function joinRuns(numbers: readonly number[]): string {
  const runs: { from: number; to: number }[] = [];
  for (const number of numbers) {
    const last = runs.at(-1);
    if (last?.to === number - 1) last.to = number;
    else runs.push({ from: number, to: number });
  }
  return runs.map(({ from, to }) => (from === to ? `${from}` : `${from}–${to}`)).join(', ');
}

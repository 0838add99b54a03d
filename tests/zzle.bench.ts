/*
 * Sends one message whose reply is a very long Markdown text and prints how the page copes with
 * it: frame gaps, counters and a CPU profile. The first counters are read and the profiler is
 * started after the send; both are read out once the page has settled. The results go to the
 * console, and the list of figures returned is empty.
 */
import { startDoubles } from './doubles';
import { addProjects } from './e2e/addProjects';
import { startStudio } from './e2e/startStudio';
const SCENE =
  '## 下一场\n\n灯塔下，**海浪**拍打礁石。他说：“天快亮了。”\n\n- 特写\n- 三秒\n\n| 镜 | 秒 |\n| - | - |\n| 1 | 3 |\n\n';
export async function bench() {
  const doubles = await startDoubles();
  const studio = await startStudio({ home: doubles.home, environment: doubles.env });
  const window = await studio.window();
  await addProjects(window, 'Wordy');
  await window.click('.project-card ::-p-text(Wordy)');
  for (const n of [600_000]) {
  const text = SCENE.repeat(n / SCENE.length);
  // The typed word is also what the reply is filed under, and the mark at its end shows when the
  // whole text has arrived.
  doubles.gateway.chat.reply({ last: `tide${n}` }, { text: text + `\n\nEND${n}` });
  await window.click('.composer__text');
  await window.page.keyboard.type(`tide${n}`);
  await window.click('.composer__send');
  const session = await window.page.createCDPSession();
  await session.send('Performance.enable', { timeDomain: 'threadTicks' }); const m0 = (await session.send('Performance.getMetrics')).metrics;
 await session.send('Profiler.enable'); await session.send('Profiler.start');
  // The timer of this race runs in Node, so it ends the wait even when the page's own thread is
  // stuck.
  const r = await Promise.race([window.evaluate(async (end) => {
    const frames: number[] = []; let last = performance.now(); const begin = last; let shown = 0; let quiet = last; let count = 0;
    while (performance.now() - begin < 60000) {
      await new Promise(requestAnimationFrame); const now = performance.now(); frames.push(Math.round(now - last)); last = now;
      if (!shown && document.querySelector('.chat-list')?.lastElementChild?.textContent?.includes(end)) shown = now - begin;
      const k = document.querySelectorAll('.chat-list h2').length; if (k !== count) { count = k; quiet = now; }
      // Headings may still appear after the end mark is found, so their number must have stood
      // still for 2.5 seconds. After 25 seconds the loop stops regardless.
      if (shown && now - quiet > 2500) break; if (now - begin > 25000) break;
    }
    return { shown: Math.round(shown), all: Math.round(quiet - begin), count, worst: frames.sort((a, b) => b - a).slice(0, 8) };
  }, `END${n}`), new Promise((d) => setTimeout(() => d('HANG'), 90000))]);
  console.log(n, r);
  const m1 = (await session.send('Performance.getMetrics')).metrics;
  console.log(m1.filter((m) => /Duration|Count|Nodes/.test(m.name)).map((m) => m.name + ' ' + (m.value - (m0.find((o) => o.name === m.name)?.value ?? 0)).toFixed(2)).join(', '));
  const { profile } = (await session.send('Profiler.stop')) as any;
  const self = new Map<string, number>(); const byId = new Map(profile.nodes.map((n: any) => [n.id, n]));
  // A sample names the node that was running, and its delta in microseconds is charged to that
  // function alone, not to its callers: deltas of 1,200 and 800 make 2 ms.
  profile.samples.forEach((s: number, i: number) => { const f = (byId.get(s) as any).callFrame; const k = `${f.functionName}:${f.url.split('/').pop()}:${f.lineNumber}:${f.columnNumber}`; self.set(k, (self.get(k) ?? 0) + profile.timeDeltas[i] / 1000); });
  console.log([...self].sort((a, b) => b[1] - a[1]).slice(0, 14).map(([k, v]) => k + ' ' + v.toFixed(0)).join('\n'));
  }
  await studio.quit(); await doubles.stop(); return [];
}

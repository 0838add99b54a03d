/*
 * Plays a whole production against the doubles, from a new project to the start of editing, then
 * prints the end of the talk and saves a screenshot. The steps depend on each other, so they run
 * strictly in order.
 */
import { startDoubles } from '../doubles';
import { playProductions } from '../doubles/production';
import { FilmMaker } from './FilmMaker';
const doubles = await startDoubles(); playProductions(doubles, { isHurried: true });
const m = new FilmMaker(doubles);
await m.open();
try {
  await m.createProject();
  await m.say('Make a 5-second film: a lighthouse by the sea');
  await m.approve('research.md', 'script.md', 'storyboard.md', 'assets-prompts.md', 'canvas.json');
  await m.answer('fine');
  await m.generate(); await m.waitForCut();
  await m.window.page.setViewport({ width: 1440, height: 900 }).catch(() => {});
  await m.say('Start editing');
  // Looks eight times, 1.5 seconds apart, for a button that asks for approval, and presses it when
  // it is there.
  for (let i = 0; i < 8; i++) { await new Promise((r) => setTimeout(r, 1500));
    const b = await m.window.page.$('.interaction-bar button ::-p-text(批准)'); if (b) { console.log('approve'); await b.click().catch(() => {}); } }
  console.log((await m.window.text('.chat-list')).slice(-1800));
  // Prints null unless `proof` has at least 60 characters on both sides within its line.
  const body = await m.window.text('body'); console.log('PROOF?', body.match(/.{60}proof.{60}/g));
  await m.window.page.screenshot({ path: '/tmp/cut.png' });
} finally { await m.studio.quit(); await doubles.stop().catch((e) => console.log(e.message)); }

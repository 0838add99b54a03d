import { test } from 'vitest';
import { doubles, expectFilm, expectNothingTwice, maker, openForEachFilm, WISH } from './wholeFilm';

openForEachFilm();

test('the film is made all the same when the program is killed while it plans, generates and renders', async () => {
  const { gateway, files } = doubles;
  // Each kill comes while an answer is on its way.
  const planning = { path: '/v1/chat/completions', body: 'primitive=storyboardMaster' };
  gateway.answer(planning, { hang: true });
  await maker.say(WISH);
  await maker.approve('research.md', 'script.md');
  await gateway.waitFor(planning, 1);
  await maker.lose();
  await maker.say('继续');
  await maker.approve('storyboard.md', 'assets-prompts.md', 'canvas.json');
  await maker.answer('就按这个方案');

  // As many as are made at a time: an order whose answer is lost is not placed again, and the film would lack its medium.
  const films = { path: /^\/results\/.+\.mp4$/ };
  files.answer(films, { hang: true, times: 3 });
  await maker.generate();
  await files.waitFor(films, 3);
  await maker.lose();
  await maker.window.click('.pipeline-bar__summary button:enabled ::-p-text(继续生成)');
  await maker.waitForCut();

  await maker.render();
  await maker.window.waitFor('.status-bar__tasks ::-p-text(合成)');
  await maker.lose();
  await expectFilm(await maker.film());
  expectNothingTwice();
});

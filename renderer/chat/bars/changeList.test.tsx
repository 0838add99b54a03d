// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import type { CanvasChange } from '../../../common/chat';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { ChangeSummary } from './ChangeList';
import { FilmChangeList } from './FilmChangeList';

// Checks both limits at once: how many names a line holds and how many signs of a lost text are
// quoted.
test('a line names what an agent has changed, the words of the user first', async () => {
  setUiLanguage('en');
  const texts = { before: 'Sea', after: 'Snow' };
  // The changes of the user stand last in this list, so the expected order shows that they are
  // moved to the front.
  const changes: CanvasChange[] = [
    ...[1, 2, 3, 4, 5].map((shot) => ({
      nodeId: `${shot}`,
      name: `Shot ${shot}`,
      field: 'prompt',
      ...texts,
    })),
    { nodeId: 'board', name: '2', shotId: 's2', field: 'dialogue', ...texts, isByUser: true },
    { nodeId: 'board', name: '3', shotId: 's3', before: 'Rain on an empty pier', isByUser: true },
  ];
  const page = await renderForTest(<ChangeSummary changes={changes} />);
  // The removed shot has neither field nor after, so its text is quoted, cut from 21 signs to 20.
  // The five other names exceed the limit of four, so the fifth gives way to the count of all.
  expect([...page.container.querySelectorAll('p')].map(({ textContent }) => textContent)).toEqual([
    'Replaces what you wrote yourself: Shot 2 · line, Shot 3 “Rain on an empty pie…” · removed',
    'Changes: Shot 1 · prompt, Shot 2 · prompt, Shot 3 · prompt, Shot 4 · prompt and others, 5 in all',
  ]);
  await page.close();
});

test('of many photos that leave a film the first are named', async () => {
  setUiLanguage('en');
  const removedFiles = [1, 2, 3, 4, 5, 6, 7].map((number) => `IMG_${number}.jpg`);
  const removed = removedFiles.map(() => 'picture' as const);
  // Equal lengths and no captions keep the other lines short and plain.
  const film = { before: 9, after: 9, captions: [], removed, removedFiles };
  const page = await renderForTest(<FilmChangeList film={film} />);
  // The first paragraph tells the length; the second is the one about removed media.
  const [, shown] = page.container.querySelectorAll('p');
  // Seven equal kinds become one sign with ×7, while just five of the seven file names are quoted.
  expect(shown?.textContent).toMatch(/Picture ×7“IMG_1\.jpg”.*“IMG_5\.jpg”, and …$/);
  await page.close();
});

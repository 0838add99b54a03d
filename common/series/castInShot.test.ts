/*
 * Checks whom and what findCastInShots sees in a shot, from its references, its text and the rows
 * before it. The first test shares one cast, and the pictures found tell who was seen, in which
 * order and in what light. The later tests bring cards of their own, for former names and for
 * where a name ends in different scripts.
 */
import { expect, test } from 'vitest';
import type { StoryboardShot } from '../storyboard';
import { buildNarratorCharacter, normalizeCharacter, type SeriesLocation } from './cast';
import { findCastInShots } from './castInShot';

const card = (id: string, name: string) =>
  normalizeCharacter({ id, name, anchorStatus: 'ready', anchorImageUrl: `${id}.png` });
/**
 * The names are traps for each other: char-lin begins char-lin-2, 林晚 begins 林晚晚, and 娘 stands in
 * 姑娘.
 */
const characters = [
  buildNarratorCharacter('now', '旁白'),
  card('char-lin', 'Will'),
  card('char-lin-2', '林晚（女主 - lead）'),
  card('char-林晚晚', '林晚晚'),
  card('char-娘', '娘'),
];
const light = (id: string, label: string, anchorImageUrl?: string) => ({
  ...{ id, label, anchorStatus: anchorImageUrl ? ('ready' as const) : ('missing' as const), anchorImageUrl },
});
/**
 * Dawn comes first but has no picture, so a shot at dawn falls back to day.png. The inn has none
 * to fall back on.
 */
const locations = [
  {
    id: 'loc-pier',
    name: '渡口',
    timeVariants: [light('dawn', '清晨'), light('day', '白天', 'day.png'), light('night', '夜', 'night.png')],
  },
  { id: 'loc-inn', name: '客栈', timeVariants: [light('day', '白天')] },
] as SeriesLocation[];

/** A row by what stands in it: people, place, text. */
const rows = (...given: [string, string, string][]) =>
  given.map(([characterRef, locationRef, description], at) => ({
    ...{ id: `s${at}`, scene: '', description, customFields: { characterRef, locationRef } },
  })) as unknown as StoryboardShot[];

// An empty reference lets the text or the row before decide, while "—" says that there is nobody
// or no place. An unknown id such as char-lin-3 also counts as an answer, so 林晚 in the text is not
// looked for.
test.each<[string, [string, string, string][], string[]]>([
  ['those it names, in its order', [['char-lin-2, char-lin', '—', '']], ['char-lin-2.png', 'char-lin.png']],
  ['names in place of ids', [['林晚晚、will', '—', '']], ['char-林晚晚.png', 'char-lin.png']],
  ['nobody', [['—', '—', '林晚走进渡口']], []],
  ['somebody who has no card', [['char-lin-3', 'loc-sea', '林晚']], []],
  ['never the narrator', [['char-narrator', '—', '']], []],
  ['those in its text', [['', '—', '林晚晚看着林晚']], ['char-林晚晚.png', 'char-lin-2.png']],
  ['no word that is like a name', [['', '—', 'The girl will go, 姑娘笑了']], []],
  ['a place in the light it names', [['—', 'loc-pier', '雨夜']], ['night.png']],
  ['a place in the light that is finished', [['—', 'loc-pier', '清晨的雾']], ['day.png']],
  [
    'the place of the row before, in its light',
    [
      ['—', 'loc-pier (night)', ''],
      ['', '', '船来了'],
      ['', '', '雨'],
    ],
    ['night.png'],
  ],
  [
    'the place in its text before that',
    [
      ['—', 'loc-inn', ''],
      ['', '', '白天的渡口'],
    ],
    ['day.png'],
  ],
  [
    'no place after a row without one',
    [
      ['—', 'loc-pier', ''],
      ['—', '—', ''],
      ['', '', '雨'],
    ],
    [],
  ],
])('a shot shows %s', (_, given, pictures) => {
  const shots = rows(...given);
  // Only the last row is checked; those before it just set the place and the light.
  const seen = findCastInShots(shots, { characters, locations }).get(shots.at(-1)!.id)!;
  // A place without a finished picture is seen but adds nothing to this list.
  expect(seen.flatMap(({ pictureUrl }) => pictureUrl ?? [])).toEqual(pictures);
});

test('who was renamed is known in older shots, as long as nobody else has the old name', () => {
  const renamed = { ...card('char-reef', '阿礁'), formerNames: ['阿默'] };
  // The first row has the old name in its text and the second in its reference, as the two are
  // searched with different lists of names.
  const see = (...others: typeof characters) =>
    findCastInShots(rows(['', '—', '阿默上船'], ['阿默', '—', '']), {
      characters: [renamed, ...others],
      locations: [],
    });
  expect([...see().values()].map(([one]) => one?.id)).toEqual(['char-reef', 'char-reef']);
  expect([...see(card('char-mo', '阿默')).values()].map(([one]) => one?.id)).toEqual(['char-mo', 'char-mo']);
});

// さくらんぼ is one word to the Japanese segmenter, so さくら is not found in it. In Korean 이는 may follow
// a name as a particle, but 호 makes it another name.
test.each([
  ['さくら', 'さくらは笑った', true],
  ['さくら', 'さくらんぼを食べる', false],
  ['ケンタ', '駅でケンタが待つ', true],
  ['ケン', 'ケンカが始まる', false],
  ['Ken', 'Kenが走る', true],
  ['민준', '민준이 웃는다', true],
  ['민준', '민준이는 학교에 갔다', true],
  ['민준', '민준호가 왔다', false],
  ['José', 'Jose\u0301 opens the door', true],
  ['José', 'Joséphine opens the door', false],
])('%s in "%s": %s', (name, description, isSeen) => {
  const [shot] = rows(['', '—', description]);
  const found = findCastInShots([shot!], { characters: [card('char-a', name)], locations: [] });
  expect(found.get('s0')).toHaveLength(isSeen ? 1 : 0);
});

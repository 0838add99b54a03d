/*
 * Checks the way from a character or location card to the prompt for its reference picture. Cards
 * pass through normalizeCharacter first, so the profile and the prompts work on completed fields.
 * The last test covers the choice between a typed prompt, the card's own and one built anew from
 * the present look.
 */
import { expect, test } from 'vitest';
import {
  buildCharacterAnchorPrompt,
  buildLocationAnchorPrompt,
  buildSeriesLocation,
  normalizeCharacter,
  resolveCharacterAnchorPrompt,
  resolveCharacterProfile,
  type SeriesCharacter,
  slugifySeriesItemName,
} from '.';

const character = (fields: Partial<SeriesCharacter>) =>
  normalizeCharacter({ id: 'char-hero', ...fields } as SeriesCharacter);

// A gender field that can be read wins over the other words: 男性 beside 女主 gives male. With "?" the
// identity decides, so 少女 gives female.
test.each<[Partial<SeriesCharacter>, object]>([
  [{ name: '林晨（霸总 - lead）' }, { name: '林晨', identity: '霸总', gender: undefined }],
  [{ name: 'Anna (female lawyer)' }, { name: 'Anna', identity: 'female lawyer', gender: 'female' }],
  [{ name: '林 (antagonist)' }, { name: '林', identity: 'antagonist' }],
  [{ name: '周（ – Minor）' }, { name: '周', identity: undefined }],
  [{ name: '（无名）' }, { name: 'char-hero', identity: '无名' }],
  [{ name: '安', gender: '男性', identity: '女主' }, { gender: 'male' }],
  [{ name: '安', gender: '?', identity: '少女' }, { gender: 'female' }],
  [{ name: '安', gender: '女' }, { gender: 'female' }],
  [
    { name: '女主安（少年）', identity: ' 店主 ' },
    { gender: 'male', identity: '店主' },
  ],
])('the profile of %j', (fields, profile) => {
  expect(resolveCharacterProfile(character(fields))).toMatchObject(profile);
});

test('a nameless character is called by its id', () => {
  // The blank name is set after normalizeCharacter, which would have put the id in its place.
  expect(resolveCharacterProfile({ ...character({}), name: ' ' }).name).toBe('hero');
});

test.each([
  ['Li Wei', 'li-wei'],
  [' 林晨! ', '林晨'],
  ['!!!', 'item-7'],
])('the id of %s', (name, slug) => expect(slugifySeriesItemName(name, 7)).toBe(slug));

test('prompts tell the look, who it is and what never changes', () => {
  const hero = character({ name: '沈', age: '28岁', gender: 'female', identity: 'CEO' });
  const spec = { promptAnchor: ' Ink wash ', aspectRatio: '16:9' } as const;
  const lines = buildCharacterAnchorPrompt({ ...hero, fixedTraits: ['短发 ', ' '] }, spec).split('\n');
  expect([lines[0], ...lines.slice(4)]).toEqual([
    'Ink wash',
    'Character: 沈, 28-year-old female lead character (CEO).',
    'Fixed traits (verbatim): 短发.',
    'Aspect: 16:9.',
    'No text, no watermark.',
  ]);
  // Without a look the defaults apply, and an age that is no plain number stays as written. Aspect
  // follows at once, as empty traits get no line.
  expect(buildCharacterAnchorPrompt(character({ name: '安', age: 'about thirty' }), null)).toMatch(
    /^Consistent cinematic visual style\n[\s\S]*: 安, about thirty lead character\.\nAspect: 9:16\./,
  );
  const roof = { ...buildSeriesLocation('loc-roof', '天台', ['night'], ''), fixedTraits: ['水塔'] };
  expect(buildLocationAnchorPrompt(roof, roof.timeVariants[0]!, spec).split('\n')).toEqual([
    'Ink wash',
    'Empty establishing shot, no people.',
    'Location: 天台.',
    'Fixed traits: 水塔.',
    'Time variant: night.',
    'Aspect: 16:9.',
  ]);
});

test('only a written prompt is kept, a built one follows the look and the traits', () => {
  const old = { promptAnchor: 'Noir', aspectRatio: '9:16' } as const;
  const now = { promptAnchor: 'Anime', aspectRatio: '16:9' } as const;
  const plain = character({ name: '安' });
  // Look and traits both differ from the card below, so an old prompt that was kept would show.
  const built = buildCharacterAnchorPrompt(
    { ...plain, fixedTraits: ['长发'], forbiddenChanges: ['帽子'] },
    old,
  );
  const anew = buildCharacterAnchorPrompt(plain, now);
  const legacy = 'Anime. Character portrait, half-body, front slight angle, plain background. 安';
  const sent = (fields: Partial<SeriesCharacter>, override?: string) =>
    resolveCharacterAnchorPrompt(character({ name: '安', ...fields }), now, override);
  // The next check replaces these words; if they were missing, it would pass without trying the
  // old form.
  expect(built).toContain('\nMust not change: 帽子.\n');
  expect(sent({ anchorPrompt: built })).toBe(anew);
  // As earlier versions have kept it.
  expect(sent({ anchorPrompt: built.replace('Must not change', 'Forbidden') })).toBe(anew);
  expect(sent({ anchorPrompt: legacy })).toBe(anew);
  // A legacy override is dropped without falling back to the card's "mine".
  expect(sent({ anchorPrompt: 'mine' }, legacy)).toBe(anew);
  expect(sent({ anchorPrompt: ' mine ' }, ' ')).toBe('mine');
  // Words after the closing line make it a written prompt, since the pattern must end there.
  expect(sent({ anchorPrompt: `${built} Red scarf.` })).toBe(`${built} Red scarf.`);
  // The mark of a user outweighs the match with a built prompt.
  expect(sent({ anchorPrompt: built, anchorPromptSource: 'user' })).toBe(built);
  expect(sent({ anchorPrompt: 'mine' }, 'typed')).toBe('typed');
});

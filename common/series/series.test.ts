/*
 * Pins down how series data is built, looked up and repaired. One half covers episodes: their ids,
 * titles, routing, list length and the Markdown table of the bible. The other feeds characters,
 * locations and episodes of the wrong shape to the normalizing functions, which must yield
 * something that can be shown instead of throwing. Most episode tests share one list of three,
 * built once at the top.
 */
import { expect, test } from 'vitest';
import {
  assertResolvableEpisodeId,
  buildEpisodeSummaries,
  buildNarratorCharacter,
  buildSeriesBible,
  buildSeriesLocation,
  completeEpisodes,
  completeLocation,
  defaultEpisodeTitle,
  type EpisodeSummary,
  findEpisode,
  formatEpisodeId,
  inferSeriesMode,
  isSeriesWorkspace,
  normalizeCharacter,
  reconcileEpisodeList,
  renderSeriesBibleMarkdown,
  resolveRoutableEpisodeId,
  validateEpisodeCount,
} from '.';

/**
 * Gives ep-001 to ep-003; only the first title is supplied, and it arrives trimmed, while the
 * other two get numbered defaults.
 */
const episodes = buildEpisodeSummaries(3, 'generic', [' Start '], 'now');

test('the stored mode decides before the episodes do', () => {
  expect(isSeriesWorkspace({ episodes })).toBe(true);
  expect(isSeriesWorkspace({ seriesMode: 'single', episodes })).toBe(false);
  // With neither a stored mode nor episodes, the project counts as single.
  expect(inferSeriesMode({ episodes: [] })).toBe('single');
});

test('only well-formed, listed episodes are found', () => {
  // ep-7 is put in the list on purpose, so that its refusal below can come only from its form.
  // ep-009 is the reverse: well formed, but not listed.
  const project = { episodes: [...episodes, { ...episodes[0]!, id: 'ep-7' }] };
  expect(formatEpisodeId(7)).toBe('ep-007');
  expect(findEpisode(project, 'ep-002')?.title).toBe('第02集');
  for (const id of ['ep-7', 'ep-0001', 'ep-001 ', 'ep-009', undefined])
    expect(findEpisode(project, id)).toBeUndefined();
  // An empty id and an unknown one fail with different messages, so a caller can tell them apart.
  expect(() => assertResolvableEpisodeId(project, '')).toThrow('episodeIdRequired');
  expect(() => assertResolvableEpisodeId(project, 'ep-009')).toThrow('invalidEpisodeRoute');
});

// The order of fallback: the requested episode, then the active one, then the first of the list.
// Each row takes away one more.
test.each([
  ['ep-003', 'ep-002', 'ep-003'],
  ['ep-009', 'ep-002', 'ep-002'],
  ['ep-009', 'ep-008', 'ep-001'],
])('requested %s with %s active goes to %s', (requested, activeEpisodeId, routed) => {
  expect(resolveRoutableEpisodeId({ episodes, activeEpisodeId }, requested)).toBe(routed);
});

test('episode counts and titles', () => {
  // 25 lies just past the 24 built below, and '3' shows that a numeric string is refused, not
  // converted.
  for (const count of [0, 25, 2.5, '3'])
    expect(() => validateEpisodeCount(count)).toThrow('invalidEpisodeCount');
  expect(buildEpisodeSummaries(24, 'short-drama', undefined, 'now').at(-1)).toMatchObject({
    id: 'ep-024',
    title: 'EP24',
    workspacePath: 'episodes/ep-024',
  });
  expect(episodes[0]?.title).toBe('Start');
  expect(defaultEpisodeTitle('short-drama', 1, '  ')).toBe('EP01');
});

test('a list is cut or filled up to its new length', () => {
  const idsOf = (existing: EpisodeSummary[], count: number) =>
    reconcileEpisodeList(existing, count, 'later').map(({ id }) => id);
  expect(idsOf(episodes, 2)).toEqual(['ep-001', 'ep-002']);
  // The existing titles have the generic form, yet an added episode is titled in the EP form.
  expect(reconcileEpisodeList(episodes, 4, 'later').at(-1)).toMatchObject({ id: 'ep-004', title: 'EP04' });
  // New ids go on after the last one: ep-001 and ep-003 filled up to four gain ep-004 and ep-005.
  // The gap at ep-002 stays open, so a dropped episode's id does not return for another.
  expect(idsOf([episodes[0]!, episodes[2]!], 4)).toEqual(['ep-001', 'ep-003', 'ep-004', 'ep-005']);
});

test('the bible is a readable table whatever its texts hold', () => {
  const bible = buildSeriesBible('L', 'palace', '古装宫廷', episodes, 'now');
  // A bare pipe would open a further cell, and the line break below would end the row early. The
  // expected text doubles its backslash only because it stands in a template literal.
  bible.episodes[0]!.title = 'A|B';
  bible.episodes[0]!.logline = 'one\ntwo ';
  expect(renderSeriesBibleMarkdown(bible)).toBe(`# Series Bible

**Logline:** L
**Genre:** 古装宫廷 (\`palace\`)

## Episode Grid

| EP | Title | Logline | Cliffhanger |
|----|-------|---------|-------------|
| 1 | A\\|B | one two |  |
| 2 | 第02集 |  |  |
| 3 | 第03集 |  |  |
`);
});

test('a voice reference counts only as a file of the project', () => {
  const voice = {
    id: 'char-a',
    referenceAudioSource: 'voice',
    sourceVoiceId: 'v1',
    voiceStatus: 'ready',
  } as const;
  // The https address is no file of the project, so everything resting on it goes too: the source,
  // the voice id and the status "ready", which falls back to "missing".
  const silent = normalizeCharacter({
    ...voice,
    name: ' ',
    referenceAudioUrl: 'https://a/b.mp3',
    updatedAt: 'now',
  });
  // Strict equality also fails on keys that are present but undefined, so dropped fields must be
  // absent altogether.
  expect(silent).toStrictEqual({
    id: 'char-a',
    name: 'char-a',
    role: 'lead',
    fixedTraits: [],
    forbiddenChanges: [],
    anchorStatus: 'missing',
    voiceStatus: 'missing',
    updatedAt: 'now',
  });
  const own = { ...voice, referenceAudioUrl: 'asset://p/a.mp3' };
  expect(normalizeCharacter(own)).toMatchObject({ sourceVoiceId: 'v1', voiceStatus: 'ready' });
  // A voice id has meaning only for a recording taken from a catalog voice; a manual one loses it.
  expect(normalizeCharacter({ ...own, referenceAudioSource: 'manual' })).not.toHaveProperty('sourceVoiceId');
});

test('a profile that an agent wrote loosely is read as it was meant', () => {
  // The cast lets wrong types past the compiler. Numbers become text and a lone text becomes a
  // list, but a list in place of a text is dropped.
  const loose = { id: 'char-a', name: 7, age: 28, identity: ['CEO'], fixedTraits: '短发' } as never;
  const character = normalizeCharacter(loose);
  expect(character).toMatchObject({ name: '7', age: '28', fixedTraits: ['短发'] });
  expect(character).not.toHaveProperty('identity');
});

// A record yields one "key: value" text per field, with lists joined by commas. Null values and
// empty records leave no text behind.
test.each([
  [{ hair: '短发', scars: ['左眉', 2] }, ['hair: 短发', 'scars: 左眉, 2']],
  [
    [{ hair: '短发', eyes: null }, '高个子', {}],
    ['hair: 短发', '高个子'],
  ],
])('traits that an agent wrote as %j are texts', (fixedTraits, texts) => {
  const written = { id: 'a', fixedTraits } as never;
  expect(normalizeCharacter(written).fixedTraits).toEqual(texts);
  expect(completeLocation(written).fixedTraits).toEqual(texts);
});

test('what is of another kind than its field counts as not written', () => {
  // No number is among these, since numbers are read as text.
  const wrong = [null, {}, ['x'], { url: 'asset://p/a.png' }, true];
  // The names come from a filled-in character's result, so defaults such as role and voiceStatus
  // are tried as well. The id is needed to build anything, and the two lists have their own rule
  // for odd values.
  const fields = Object.keys(
    normalizeCharacter({
      id: 'char-a',
      age: '28',
      identity: 'CEO',
      gender: 'female',
      anchorImageUrl: 'asset://p/a.png',
      anchorPrompt: 'portrait',
      anchorPromptSource: 'user',
      referenceAudioSource: 'voice',
      referenceAudioUrl: 'asset://p/a.mp3',
      sourceVoiceId: 'v1',
    }),
  ).filter((name) => !['id', 'fixedTraits', 'forbiddenChanges'].includes(name));
  // A character's unusable time is replaced by some string, while a location's, further down,
  // becomes empty.
  const updatedAt = expect.any(String);
  for (const value of wrong) {
    const character = Object.fromEntries(fields.map((name) => [name, value]));
    const plain = { ...normalizeCharacter({ id: 'char-a' }), updatedAt };
    expect(normalizeCharacter({ id: 'char-a', ...character })).toStrictEqual(plain);
    const time = { id: 'night', anchorStatus: value, anchorImageUrl: value };
    const place = { id: 'loc-a', fixedTraits: [{}, 'wet', null], timeVariants: [time], updatedAt: value };
    expect(completeLocation(place as never)).toStrictEqual({
      id: 'loc-a',
      name: 'loc-a',
      fixedTraits: ['wet'],
      timeVariants: [{ id: 'night', label: 'night', anchorStatus: 'missing' }],
      updatedAt: '',
    });
  }
});

test('episodes that an agent has written can be shown, and sound ones stay as they are', () => {
  expect(completeEpisodes(episodes)).toEqual(episodes);
  const [first] = episodes;
  const loose = [
    { ...first, title: 42 },
    null,
    'ep-002',
    { id: 'ep-003', logline: null, cliffhanger: ['y'] },
  ];
  // Entries that are no records vanish, but they still count for numbering: ep-003 stands fourth
  // in the written list and so gets episodeNumber 4, whatever its id says.
  expect(completeEpisodes(loose)).toEqual([
    { ...first, title: '42' },
    { id: 'ep-003', cliffhanger: '["y"]', title: '', episodeNumber: 4, workspacePath: 'episodes/ep-003' },
  ]);
});

test('a location that an agent wrote loosely can be shown', () => {
  const loose = {
    id: 'loc-pier',
    formerNames: '老码头',
    timeVariants: [{ id: 'night' }, '清晨/雾', 7, { label: '雨' }, {}, { id: 'night', label: '深夜' }],
  } as never;
  const missing = { anchorStatus: 'missing' };
  // Ids are derived where they are lacking: a slash turns into a hyphen, and a label serves when
  // there is no id. The second "night" becomes "night-2" and keeps its own label, so ids stay
  // unique. The empty record is dropped.
  expect(completeLocation(loose)).toMatchObject({
    name: 'loc-pier',
    formerNames: ['老码头'],
    timeVariants: [
      { id: 'night', label: 'night', ...missing },
      { id: '清晨-雾', label: '清晨/雾', ...missing },
      { id: '7', label: '7', ...missing },
      { id: '雨', label: '雨', ...missing },
      { id: 'night-2', label: '深夜', ...missing },
    ],
  });
  // A location keeps at least one variant. A record in place of the list is not read for its
  // labels: the result is the plain "day", not 白天.
  for (const timeVariants of [undefined, [], { day: '白天' }]) {
    const { timeVariants: shown } = completeLocation({ id: 'loc-sea', timeVariants } as never);
    expect(shown).toEqual([{ id: 'day', label: 'day', ...missing }]);
  }
});

test('the narrator is marked by its id alone', () => {
  expect(buildNarratorCharacter('now', '旁白')).toMatchObject({
    name: '旁白',
    role: 'minor',
    isSystem: true,
  });
  // A flag written into the data must not turn an ordinary character into the narrator.
  const posing = { id: 'char-a', isSystem: true } as never;
  expect(normalizeCharacter(posing)).not.toHaveProperty('isSystem');
});

test('a location has one variant per label', () => {
  const variantsOf = (labels?: string[]) =>
    buildSeriesLocation('loc-a', 'A', labels, 'now').timeVariants.map(({ id }) => id);
  // Ids are the labels in lower case with hyphens for spaces.
  expect(variantsOf(['Day', 'Late Night'])).toEqual(['day', 'late-night']);
  expect(variantsOf()).toEqual(['day']);
});

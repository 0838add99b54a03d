// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { ipcFail, ipcOk } from '../../../bridge';
import type { ProjectRecord } from '../../../common/project';
import { buildNarratorCharacter, keepFace, normalizeCharacter } from '../../../common/series';
import type { MediaTaskItem } from '../../../common/tasks';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { useProjectStore } from '../projects/useProjectStore';
import { useMediaTaskStore } from '../tasks/useMediaTaskStore';
import { explainRefusal } from './explainRefusal';
import { openEpisode } from './openEpisode';
import { NOTHING_OF_A_SERIES } from './SeriesFacts';
import { useSeriesStore } from './useSeriesStore';

const store = () => useSeriesStore.getState();
const factsOf = (projectId: string) => store().series[projectId] ?? NOTHING_OF_A_SERIES;
/**
 * The bridge keeps each request as a pair of channel and ask, in the order they came, so this also
 * tells in what order pictures were asked for.
 */
const ordered = (bridge: ReturnType<typeof installTestBridge>) =>
  bridge.asked.filter(([channel]) => channel === 'series:generateCharacterAnchor');

// The store is one object for the whole module, so series that one test loaded would be found by
// the next. The language is set because the last test compares English sentences.
beforeEach(() => {
  setUiLanguage('en');
  useSeriesStore.setState({ series: {} });
});

// Of the five, index 0 is ready and index 2 is being made; 1, 3 and 4 remain, since a failed
// picture counts as one to order. The narrator stands first in the list and must not be among
// them.
test('a batch orders what is missing, once, and never in another series', async () => {
  const cast = (['ready', 'missing', 'generating', 'failed', 'missing'] as const).map((anchorStatus, index) =>
    normalizeCharacter({ id: `char-${index}`, anchorStatus }),
  );
  const bridge = installTestBridge({
    // Nobody sees the narrator.
    'series:listCharacters': ({ projectId }) =>
      ipcOk({ characters: projectId === 'a' ? [buildNarratorCharacter('', '旁白'), ...cast] : [] }),
    'visual-spec:read': ipcFail('none'),
    'series:generateCharacterAnchor': ({ characterId }) =>
      characterId === 'char-3' ? ipcFail('anchorUnderWay') : { success: true, taskId: characterId },
  });
  await store().loadCharacters('a');
  await store().loadCharacters('b');
  // All three start in the same tick. The first call for `a` marks its batch before it waits for
  // anything, so the second finds the mark and returns; `b` has nobody to order for.
  await Promise.all([
    store().generateMissingCharacterAnchors('a'),
    store().generateMissingCharacterAnchors('a'),
    store().generateMissingCharacterAnchors('b'),
  ]);
  // A strict list checks three things at once: who is ordered, that nobody is ordered twice, and
  // that the refusal of `char-3` does not stop `char-4`.
  expect(ordered(bridge).map(([, ask]) => (ask as { characterId: string }).characterId)).toEqual([
    'char-1',
    'char-3',
    'char-4',
  ]);
  expect(factsOf('a').batchAnchorSummary).toEqual({
    character: { queued: 2, failed: 1, reason: 'anchorUnderWay' },
  });
  // `char-1` is loaded, but in `a`. The lookup goes through the facts of the given project alone,
  // so the same id is unknown in `b`.
  await expect(store().generateCharacterAnchor('b', 'char-1')).rejects.toThrow('Character not found');
});

// The update comes first also because it loads the characters afterwards: the order that follows
// finds `char-lin` only in loaded facts.
test('of a picture four references go along, and a change names its fields alone', async () => {
  const lin = normalizeCharacter({ id: 'char-lin', name: '林', fixedTraits: ['短发'] });
  const bridge = installTestBridge({
    'series:listCharacters': ipcOk({ characters: [lin] }),
    'series:saveCharacter': ipcOk(lin),
    'visual-spec:read': ipcFail('none'),
    'series:generateCharacterAnchor': { success: true, taskId: '1' },
  });
  await store().updateCharacter('a', 'char-lin', { age: '30' });
  // The store sends `name` and `role` as undefined here, which `toEqual` takes for absent. What
  // counts is that no other field of the character goes along with `age`.
  expect(bridge.asked[0]?.[1]).toEqual({ projectId: 'a', id: 'char-lin', record: { age: '30' } });
  // Six entries, one of them empty. The empty one is dropped before the list is cut to four, so
  // `1` to `4` remain; cutting first would leave only three.
  await store().generateCharacterAnchor('a', 'char-lin', {
    referenceImages: ['', '1', '2', '3', '4', '5'],
  });
  expect(ordered(bridge)[0]?.[1]).toMatchObject({
    label: 'Anchor · 林',
    prompt: expect.stringContaining('Fixed traits (verbatim): 短发.'),
    referenceImageDataUrls: ['1', '2', '3', '4'],
  });
});

// No wish is given here, so the store decides by itself: it compares the prompt it would send now
// with the one the present picture was made from.
test('a face is kept where the present picture was drawn from other words', async () => {
  const anchorImageUrl = 'asset://a/anchors/characters/char-lin.jpg';
  const lin = normalizeCharacter({ id: 'char-lin', fixedTraits: ['短发'], anchorImageUrl });
  const bridge = installTestBridge({
    'series:listCharacters': ipcOk({ characters: [lin] }),
    'visual-spec:read': ipcFail('none'),
    'series:generateCharacterAnchor': { success: true, taskId: '1' },
  });
  await store().loadCharacters('a');
  // Puts one finished task with the given words in the task store, orders again, and returns the
  // newest ask; the bridge still holds the earlier ones, hence `at(-1)`.
  const order = async (drawnFrom: string) => {
    const task = {
      status: 'completed',
      assetUrl: anchorImageUrl,
      request: { characterId: 'char-lin', prompt: drawnFrom },
    };
    useMediaTaskStore.setState({ tasks: [task as unknown as MediaTaskItem] });
    await store().generateCharacterAnchor('a', 'char-lin');
    return ordered(bridge).at(-1)?.[1] as { prompt: string; keepsFace?: boolean };
  };
  const { prompt, keepsFace } = await order('长发');
  expect(keepsFace).toBe(true);
  // The present picture was now drawn from the same words, only wrapped by `keepFace`. The
  // wrapping must not count as a difference, and the key is then left out of the ask rather than
  // sent as false.
  expect((await order(keepFace(prompt))).keepsFace).toBeUndefined();
});

test('an episode leads to its canvas only while its project is open', async () => {
  const series = { id: 'a', seriesMode: 'multi', episodes: [] } as unknown as ProjectRecord;
  const navigate = vi.fn();
  // `meanwhile` runs inside the answer to `project:update`, so the open project changes just while
  // `openEpisode` waits for it. The project is set anew each time, as the first run leaves `b`
  // open.
  const openWhile = async (meanwhile: () => void) => {
    useProjectStore.setState({ activeProject: series });
    installTestBridge({
      'project:update': () => {
        meanwhile();
        return ipcOk(series);
      },
    });
    await openEpisode('a', 'ep-002', navigate);
  };
  await openWhile(() => useProjectStore.setState({ activeProject: { id: 'b' } as ProjectRecord }));
  expect(navigate).not.toHaveBeenCalled();
  await openWhile(() => {});
  // The same mock serves both runs and is not cleared, so one call in total belongs to the second
  // run.
  expect(navigate).toHaveBeenCalledOnce();
});

test('progress is read one at a time, and once more for all who asked meanwhile', async () => {
  // Each request leaves its resolver here and stays open until the test calls it, which lets the
  // test decide what overlaps.
  const answers: (() => void)[] = [];
  const files = {
    'script.md': true,
    'storyboard.md': true,
    'assets-prompts.md': false,
    'canvas.json': false,
  };
  const progress = ipcOk({ episodes: { 'ep-001': { completed: 2, total: 4, files } } });
  installTestBridge({
    'series:getEpisodeProgress': () => new Promise((resolve) => answers.push(() => resolve(progress))),
  });
  // Both calls are served by the first reading: they are awaited below when only `answers[0]` has
  // been given, and would hang if one of them needed another.
  const first = [store().loadEpisodeProgress('a'), store().loadEpisodeProgress('a')];
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  // These ask while the first reading is open. Its figures may be older than what made them ask,
  // so they wait for a second one, which all three share.
  const later = [1, 2, 3].map(() => store().loadEpisodeProgress('a'));
  answers[0]?.();
  await Promise.all(first);
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  answers[1]?.();
  await Promise.all(later);
  expect(answers).toHaveLength(2);
  expect(factsOf('a').episodeProgress['ep-001']?.completed).toBe(2);
});

// The rows go from a known code over an unknown one, told as it is, to messages whose number is
// carried into the sentence. An empty reason leaves only the sentence of the given key.
test.each([
  ['episodeLimitReached', 'Maximum 24 episodes reached'],
  ['someOtherCode', 'someOtherCode'],
  ['Unsupported reference audio format', 'Unsupported audio format'],
  ['Import failed', 'Import failed'],
  ['Failed to fetch preview: 500', 'The file cannot be downloaded at the moment, try again later (HTTP 500)'],
  ['', 'Failed to add episode'],
])('the refusal %j is told as %j', (reason, sentence) => {
  expect(explainRefusal(new Error(reason), 'series.errors.addEpisodeFailed')).toBe(sentence);
});

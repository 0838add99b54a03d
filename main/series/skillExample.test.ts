/*
 * Builds a project out of the examples in the short-drama skill's references and runs the real
 * continuity review on it. The examples must fit one another: ids, logline, cliffhanger and
 * documents come from separate reference files. An edit to one of them that breaks the match shows
 * up here as an open finding.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { makeProject, putFile, useFreshHome } from '../../tests/projects';
import { validatePlanArtifactContent } from '../projects';
import { runContinuityReview } from './runContinuityReview';

const REFERENCES = join(import.meta.dirname, '../../resources/skills/short-drama-skill/references');

/** The first code block of a reference. */
const exampleIn = (name: string) =>
  /^```\w+\n([\s\S]*?)^```/m.exec(readFileSync(join(REFERENCES, `${name}.md`), 'utf8'))?.[1] ?? '';

test('the drama that the skill shows from bible to prompt holds together', async () => {
  useFreshHome();
  const bible = JSON.parse(exampleIn('series-bible'));
  // Only the bible's first episode is used; its `cliffhangerIntent` serves as the cliffhanger that
  // the review asks for.
  const [{ logline, cliffhangerIntent, title }] = bible.episodes;
  const project = await makeProject({ projectType: 'short-drama', seriesMode: 'multi' }, 1);
  project.episodes = [{ ...project.episodes![0]!, title, logline, cliffhanger: cliffhangerIntent }];

  const woman = JSON.parse(exampleIn('character-card'));
  // A copy under its own id and name, so the second character meets the card rules exactly as the
  // first does.
  const man = { ...woman, id: 'char-zhou-yan', name: '周砚' };
  const place = JSON.parse(exampleIn('location-card'));
  putFile('p1', 'series-bible.json', JSON.stringify(bible));
  for (const card of [woman, man]) putFile('p1', `characters/${card.id}.json`, JSON.stringify(card));
  putFile('p1', `locations/${place.id}.json`, JSON.stringify(place));
  const documents = {
    viralWriter: ['script.md', exampleIn('episode-script')],
    storyboardMaster: ['storyboard.md', exampleIn('vertical-drama-storyboard')],
    promptMaster: ['assets-prompts.md', exampleIn('video-prompt-modes')],
  };
  // Each text must also pass the check for its plan step before it is stored. A reference without
  // a code block gives an empty text.
  for (const [step, [name = '', text = '']] of Object.entries(documents)) {
    expect(validatePlanArtifactContent(step, text, { projectType: 'short-drama' })).toEqual({ ok: true });
    putFile('p1', `episodes/ep-001/${name}`, text);
  }

  // Only what the system makes itself is still to come: voices and reference pictures.
  const { issues } = await runContinuityReview(project);
  // The exceptions are recognised by their Chinese wording, so a change to those messages has to
  // be repeated here. Anything else, such as missing traits or an unknown id, fails the test.
  const open = issues.filter(({ message }) => !/缺少参考音频|缺少可用锚点图|变体缺少锚点图/.test(message));
  expect(open).toEqual([]);
});

/*
 * Applies fixed rules to a short drama that is already in memory and returns the issues found,
 * without reading or writing files. Characters, locations and episodes are first checked one by
 * one; a last pass looks across all scripts for prepared things that none of them mentions. The
 * checks name a finding by category, text key and values, and `warning` or `error` turns it into
 * an issue with translated words. An empty result means that no rule objected.
 */
import { isBegunDocument } from '../../common/pipeline';
import {
  type ContinuityIssue,
  type EpisodeSummary,
  type SeriesCharacter,
  type SeriesLocation,
  timeOfPlace,
} from '../../common/series';
import type { TextValues } from '../../common/text';
import { translateMain } from '../requests';

/** An episode with the texts of its workspace; a missing one is empty. */
export interface ReviewedEpisode extends EpisodeSummary {
  script: string;
  storyboard: string;
  prompts: string;
}

export interface ReviewedSeries {
  characters: SeriesCharacter[];
  locations: SeriesLocation[];
  episodes: ReviewedEpisode[];
  /** Plot threads that the series bible still has to resolve. */
  unresolvedThreads: string[];
}

/** What is missing or contradicts itself in a short drama, by fixed rules. */
export function reviewContinuity(series: ReviewedSeries): ContinuityIssue[] {
  // The order here is the order of the report. Only the first two groups get a `castId`; the
  // coverage findings do not pass through `about`, even when they concern a character or location.
  return [
    ...series.characters.flatMap((one) => checkCharacter(one).map(about(one))),
    ...series.locations.flatMap((one) => checkLocation(one).map(about(one))),
    ...series.episodes.flatMap((episode) => checkEpisode(episode, series)),
    ...checkScriptCoverage(series),
  ];
}

/** The words of each are in "shortDrama.review", in the language of the studio. */
type Finding = [category: ContinuityIssue['category'], name: string, values: TextValues];

/**
 * One name selects two texts: 'noTitle' leads to `shortDrama.review.noTitle.message` and
 * `shortDrama.review.noTitle.fix`, so a new rule needs both. Without an episode id the key is left
 * out of the issue instead of being set to undefined.
 */
const warning = ([category, name, values]: Finding, episodeId?: string): ContinuityIssue => ({
  severity: 'warning',
  category,
  ...(episodeId && { episodeId }),
  message: translateMain(`shortDrama.review.${name}.message`, values),
  suggestedFix: translateMain(`shortDrama.review.${name}.fix`, values),
});
/**
 * `severity` must come after the spread, or the 'warning' from there would win.
 */
const error = (finding: Finding, episodeId: string): ContinuityIssue => ({
  ...warning(finding, episodeId),
  severity: 'error',
});

/** The way to where it is mended. */
const about =
  ({ id }: { id: string }) =>
  (issue: ContinuityIssue): ContinuityIssue => ({ ...issue, castId: id });

function checkCharacter(character: SeriesCharacter): ContinuityIssue[] {
  const { name } = character;
  const issues: ContinuityIssue[] = [];
  if (character.voiceStatus !== 'ready') issues.push(warning(['dialogue', 'noVoice', { name }]));
  // System characters are excused from the picture only; voice and traits are asked of them as
  // well.
  if (!character.isSystem && character.anchorStatus !== 'ready') {
    issues.push(warning(['character', 'noCharacterAnchor', { name }]));
  }
  if (character.fixedTraits.length === 0) issues.push(warning(['prompt', 'noTraits', { name }]));
  return issues;
}

/**
 * Each variant without a ready anchor gives its own finding: with day ready and night not, there
 * is one, for night. A location with no variants gives none.
 */
function checkLocation({ name, timeVariants }: SeriesLocation): ContinuityIssue[] {
  return timeVariants
    .filter(({ anchorStatus }) => anchorStatus !== 'ready')
    .map((variant) => {
      const label = timeOfPlace(variant, translateMain);
      return warning(['location', 'noLocationAnchor', { name, label }]);
    });
}

/** The documents of a new episode are there, but hold only their headings: that counts as missing. */
const writtenText = (text: string) => (isBegunDocument(text) ? text : '');

function checkEpisode(episode: ReviewedEpisode, series: ReviewedSeries): ContinuityIssue[] {
  const { id, status } = episode;
  const script = writtenText(episode.script);
  const storyboard = writtenText(episode.storyboard);
  const prompts = writtenText(episode.prompts);
  const title = episode.title?.trim();
  const issues: ContinuityIssue[] = [];
  // Both helpers add the episode's id to the values, so the rules below pass only what is special
  // to them.
  const warn = (category: ContinuityIssue['category'], name: string, values: TextValues = {}) =>
    issues.push(warning([category, name, { id, ...values }], id));
  const fail = (category: ContinuityIssue['category'], name: string, values: TextValues = {}) =>
    issues.push(error([category, name, { id, ...values }], id));

  if (!title) warn('plot', 'noTitle');
  // These two states are the episode's own report of trouble, hence an error. A blank title is
  // replaced by the id to keep the message readable.
  if (['needs_attention', 'failed'].includes(status)) {
    fail('plot', 'badStatus', { title: title || id, status });
  }
  if (!episode.logline?.trim()) warn('plot', 'noLogline');
  if (!episode.cliffhanger?.trim()) warn('plot', 'noCliffhanger');
  if (!script) warn('plot', 'noScript');
  if (!storyboard) warn('plot', 'noStoryboard');
  if (!prompts) warn('prompt', 'noPrompts');

  // Comparing the two documents makes sense only when both are written. If one is missing, that
  // was reported above, and its references are not reported on top.
  if (script && storyboard) {
    const lines = countDialogueLines(script);
    const marks = storyboard.match(/\bdialogue\b/gi)?.length ?? 0;
    // Asks for three marks per ten dialogue lines, rounded down but at least one: 10 lines need 3,
    // 5 need 1, and a single line, where 0.3 rounds to 0, still needs 1. A script without dialogue
    // rows is never held to it.
    if (lines > 0 && marks < Math.max(1, Math.floor(lines * 0.3))) {
      warn('dialogue', 'littleDialogue', { lines, marks });
    }
    for (const ref of findUnknownReferences(storyboard, 'char', series.characters)) {
      fail('character', 'unknownCharacter', { ref });
    }
    for (const ref of findUnknownReferences(storyboard, 'loc', series.locations)) {
      fail('location', 'unknownLocation', { ref });
    }
  }
  // Missing prompts bring only 'noPrompts': this test skips an empty text, and the emotion pattern
  // cannot match one.
  if (prompts && !prompts.includes('asset://')) warn('prompt', 'noIdentityAnchor');
  if (EMOTION.test(prompts) && !hasVisibleEmotionCue(prompts)) warn('prompt', 'unseenEmotion');
  return issues;
}

/** Rows of tables with four columns or more, as dialogue tables are. */
function countDialogueLines(script: string): number {
  // The row must begin with a pipe and have four cells in a row that are not empty, each closed by
  // a pipe. `| a | b | c | d |` counts, `| a | b | c |` does not.
  return script.split('\n').filter((line) => /^\|(?:[^|]+\|){4}/.test(line.trim())).length;
}

/**
 * Whole words in any case: 'Sad' matches, 'sadness' does not. There is no `g` flag, so `test`
 * keeps no position between calls.
 */
const EMOTION = /\b(?:sad|angry|happy|nervous|afraid|furious|excited|tearful)\b/i;

function hasVisibleEmotionCue(text: string): boolean {
  return /\b(?:eyes|face|expression|posture|gesture|hands|brow|mouth|tears|shoulders)\b/i.test(text);
}

/** The ids that a storyboard names and nobody has, each once. */
function findUnknownReferences(storyboard: string, prefix: string, known: { id: string }[]): string[] {
  // Text and ids are both lowered, and the match positions refer to the lowered text. The pattern
  // reads only Latin letters, digits and hyphens: in 'loc-a天台' it finds 'loc-a', which is accepted
  // because the known id starts with it and stands in full at that position. 'CHAR-LIN-近景' yields
  // 'char-lin', as the match has to end at a word boundary.
  const text = storyboard.toLowerCase();
  const ids = known.map(({ id }) => id.toLowerCase());
  const unknown = [...text.matchAll(new RegExp(`\\b${prefix}-[a-z0-9-]+\\b`, 'g'))].filter(
    ({ 0: ref, index }) =>
      // An id may go on in Chinese; text may do so too, right behind an id.
      !ids.some((id) => id === ref || (id.startsWith(ref) && text.startsWith(id, index))),
  );
  return [...new Set(unknown.map(([ref]) => ref))];
}

/** What was prepared and then appears in no episode. */
function checkScriptCoverage(series: ReviewedSeries): ContinuityIssue[] {
  // All scripts are searched as one lowered text, so a mention in a single episode is enough. With
  // no episodes, every location and every character with a ready anchor counts as unused.
  const scripts = series.episodes.map(({ script }) => script.toLowerCase()).join('\n');
  const isUnused = (text: string) => !scripts.includes(text.toLowerCase());
  const characters = series.characters.filter((one) => one.anchorStatus === 'ready' && isUnused(one.id));
  const locations = series.locations.filter(({ id }) => isUnused(id));
  // Trimming comes before the filter: a blank thread becomes empty, is contained in any text and
  // so drops out.
  const threads = series.unresolvedThreads.map((thread) => thread.trim()).filter(isUnused);
  return [
    ...characters.map(({ name }) => warning(['plot', 'unusedCharacter', { name }])),
    ...locations.map(({ name }) => warning(['plot', 'unusedLocation', { name }])),
    ...threads.map((thread) => warning(['plot', 'unusedThread', { thread }])),
  ];
}

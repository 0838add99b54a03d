/**
 * Describes the record that holds one genre's planning, writing, shooting and review settings, and
 * checks an unknown value against it at run time. The checks run in a fixed order and the first
 * one that fails throws, so an error names one problem even when a record has several. A record
 * that passes comes back as the same object, now typed, with nothing filled in or copied.
 */
export type BeatRole = 'cold_open' | 'setup' | 'escalation' | 'cliffhanger';

export interface BeatTemplateEntry {
  id: string;
  /** Share of the episode's duration. */
  ratio: number;
  role: BeatRole;
  note: string;
}

export interface DialogueRules {
  max_chars_per_line: number;
  max_words_per_video_prompt_line: number;
  reaction_shot_required: boolean;
  inner_monologue_allowed?: true;
  playful_banter_encouraged?: true;
  subtext_preferred?: true;
  confrontational_lines_preferred?: true;
}

export interface StoryboardDensity {
  shots_per_60s: [least: number, most: number];
  preferred_shot_types: string[];
  hero_moment_per_episode_min: number;
}

export interface CharacterCountRecommendation {
  min: number;
  max: number;
  leads: number;
  antagonists?: number;
}

/** How a short drama of one genre is planned, written, shot and reviewed. The agents read it in this form. */
export interface GenrePlaybook {
  id: string;
  label: string;
  label_en: string;
  wizard_value: string;
  episode_duration_sec_default: number;
  aspect_ratio_default: string;
  logline_guidance: string;
  beat_template: BeatTemplateEntry[];
  dialogue_rules: DialogueRules;
  storyboard_density: StoryboardDensity;
  consistency_anchors: string[];
  audio_architecture_default: 'character_dialogue' | 'narrator_plus_characters';
  character_count_recommendation: CharacterCountRecommendation;
  review_focus: string[];
}

/**
 * Makes the fields of nested objects optional at each depth, so the compiler asks for a fallback
 * wherever a field is read before it is checked. Arrays keep their type whole, since only their
 * presence and length are tested.
 */
type Loose<Value> = Value extends unknown[]
  ? Value
  : Value extends object
    ? { [Key in keyof Value]?: Loose<Value[Key]> }
    : Value;

/** Gives the record back, or fails with the first thing that is wrong with it. */
export function validateGenrePlaybook(id: string, record: unknown): GenrePlaybook {
  const fail = (message: string): never => {
    throw new Error(message);
  };
  if (typeof record !== 'object' || record === null) fail(`Invalid genre playbook: ${id}`);
  const playbook = record as Loose<GenrePlaybook>;
  // The empty fallback lets a missing group reach its own check below and fail with a message
  // naming the field, instead of a TypeError on property access.
  const dialogue = playbook.dialogue_rules ?? {};
  const density = playbook.storyboard_density ?? {};
  // Zero is below the accepted minimum, so an absent count fails the range check further down.
  const { min = 0, max = 0, leads = 0 } = playbook.character_count_recommendation ?? {};

  if (playbook.id !== id) fail(`Genre playbook id mismatch: expected ${id}, got ${playbook.id}`);
  if (!playbook.label || !playbook.label_en || !playbook.wizard_value || !playbook.logline_guidance) {
    fail(`Genre playbook ${id} missing label fields`);
  }
  if (!isPositive(playbook.episode_duration_sec_default)) {
    fail(`Genre playbook ${id} invalid episode_duration_sec_default`);
  }
  if (playbook.aspect_ratio_default !== '9:16') fail(`Genre playbook ${id} must default to 9:16`);
  if (!isFilledList(playbook.beat_template)) fail(`Genre playbook ${id} missing beat_template`);
  if (!isPositive(dialogue.max_chars_per_line)) {
    fail(`Genre playbook ${id} missing dialogue_rules.max_chars_per_line`);
  }
  if (typeof dialogue.reaction_shot_required !== 'boolean') {
    fail(`Genre playbook ${id} missing dialogue_rules.reaction_shot_required`);
  }
  if (density.shots_per_60s?.length !== 2) {
    fail(`Genre playbook ${id} invalid storyboard_density.shots_per_60s`);
  }
  if (!isFilledList(density.preferred_shot_types)) fail(`Genre playbook ${id} missing preferred_shot_types`);
  // The comparison is negated rather than turned into "< 1" so that NaN, for which every
  // comparison is false, fails too.
  if (!((density.hero_moment_per_episode_min ?? 0) >= 1)) {
    fail(`Genre playbook ${id} invalid hero_moment_per_episode_min`);
  }
  if (!isFilledList(playbook.consistency_anchors) || !playbook.audio_architecture_default) {
    fail(`Genre playbook ${id} missing consistency/audio fields`);
  }
  // A range of 2 to 5 with 1 lead passes; 4 to 3 fails because max is below min.
  if (!(min >= 1 && max >= min && leads >= 1)) {
    fail(`Genre playbook ${id} invalid character_count_recommendation`);
  }
  if (!isFilledList(playbook.review_focus)) fail(`Genre playbook ${id} missing review_focus`);
  return record as GenrePlaybook;
}

/**
 * Numeric strings such as "90" fail, as do zero and NaN.
 */
const isPositive = (value: unknown) => typeof value === 'number' && value > 0;
const isFilledList = (value: unknown) => Array.isArray(value) && value.length > 0;

/** Other names under which instructions, settings and old chats know the skills. */
const SKILL_ID_ALIASES: Record<string, string> = {
  ffmpeg: 'ffmpeg-skill',
  ffmpeg_skill: 'ffmpeg-skill',
  'browser-control': 'browser-control-skill',
  browser_control_skill: 'browser-control-skill',
  'deep-writing': 'deep-writing-skill',
  deep_writing_skill: 'deep-writing-skill',
  'prompt-master': 'prompt-master-skill',
  prompt_master_skill: 'prompt-master-skill',
  'react-flow': 'react-flow-skill',
  react_flow_skill: 'react-flow-skill',
  'local-asr': 'local-asr-skill',
  local_asr_skill: 'local-asr-skill',
  'skill-creator': 'skill-creator-skill',
  skill_creator_skill: 'skill-creator-skill',
  'zeravurarus-skill': 'video-editing',
  zeravurarus_skill: 'video-editing',
};

/** What serves in place of a skill that is not installed. */
const SKILL_ID_FALLBACKS: Record<string, string> = { zeravurarus: 'video-editing' };

/** The canonical id of a skill; an unknown one stays as it is. */
export function resolveSkillId(id: string): string {
  return Object.hasOwn(SKILL_ID_ALIASES, id) ? SKILL_ID_ALIASES[id]! : id;
}

/** The id to use where only some skills are installed. */
export function resolveAvailableSkillId(id: string, available: Iterable<string>): string {
  const installed = new Set(available);
  // The user's own skill may bear an older name of a built-in one.
  if (installed.has(id)) return id;
  const canonical = resolveSkillId(id);
  const fallback = Object.hasOwn(SKILL_ID_FALLBACKS, canonical) ? SKILL_ID_FALLBACKS[canonical]! : canonical;
  return !installed.has(canonical) && installed.has(fallback) ? fallback : canonical;
}

/** The id that an agent means when it loads a skill: models write paths and old names too. */
export function normalizeSkillGetId(id: string): string {
  const name = id
    .trim()
    .replace(/^\//, '')
    .replace(/^zeravurarus\//, '');
  return /^zeravurarus([-_]skill)?$/i.test(name)
    ? name.toLowerCase().replaceAll('_', '-')
    : resolveSkillId(name);
}

import canvas from '../../resources/instructions/shared/canvas.md';
import editingAssembly from '../../resources/instructions/shared/editing-assembly.md';
import editingFonts from '../../resources/instructions/shared/editing-fonts.md';
import editingVolume from '../../resources/instructions/shared/editing-volume.md';
import foreignTexts from '../../resources/instructions/shared/foreign-texts.md';
import multiEpisode from '../../resources/instructions/shared/multi-episode.md';
import planCommit from '../../resources/instructions/shared/plan-commit.md';
import projectFiles from '../../resources/instructions/shared/project-files.md';
import shortDrama from '../../resources/instructions/shared/short-drama.md';
import skills from '../../resources/instructions/shared/skills.md';
import talkingHeadSfx from '../../resources/instructions/shared/talking-head-sfx.md';
import viralReplicate from '../../resources/instructions/shared/viral-replicate.md';
import visualSpec from '../../resources/instructions/shared/visual-spec.md';
import type { ProjectType } from '../project';

/**
 * What a run is about, and what it has to work with: its agents need to read of nothing else. "plan" is work on the files
 * of a plan; "single-media" is a canvas with media of which no shot knows.
 */
export type RunKind = ProjectType | 'series' | 'plan' | 'single-media' | 'web-search' | 'storage' | Lack;

/** What the user's own gateway has not. */
type Lack = 'no-storage' | 'no-speech' | 'no-music' | 'no-sfx';
const LACKS: readonly string[] = ['no-storage', 'no-speech', 'no-music', 'no-sfx'] satisfies Lack[];

/** In the order in which every agent reads them; some are for one kind of run alone. */
const SECTIONS: [text: string, onlyFor?: RunKind][] = [
  [projectFiles, 'plan'],
  [skills],
  [planCommit, 'plan'],
  [canvas],
  [editingAssembly],
  [editingFonts],
  [editingVolume],
  [talkingHeadSfx],
  [viralReplicate, 'viral-replicate'],
  [shortDrama, 'short-drama'],
  [multiEpisode, 'series'],
  [visualSpec],
];

/** What an agent's instructions end with: of the shared texts, the parts that are for it. Without `kinds` all of them. */
export function composeAgentInstructions(agentId: string, kinds?: ReadonlySet<RunKind>): string {
  return SECTIONS.filter(([, onlyFor]) => !kinds || !onlyFor || kinds.has(onlyFor))
    .flatMap(([text]) => partsFor(text, agentId))
    .join('\n\n');
}

/**
 * An agent's own text without what only other kinds of run need: "<!-- only: tvc -->" begins such a part, and
 * "<!-- only: any -->" what is for everybody again. Without `kinds` nothing is left out but what tells of a lack.
 */
export function selectForKinds(text: string, kinds?: ReadonlySet<RunKind>): string {
  const [forAll = '', ...pieces] = text.split(/^<!-- only: (.*) -->\n/m);
  const isWanted = (kind = '') =>
    kind === 'any' || (kinds ? kinds.has(kind as RunKind) : !LACKS.includes(kind));
  return forAll + pieces.filter((_, at) => at % 2 === 1 && isWanted(pieces[at - 1])).join('');
}

/** Stands before the skills that the user has activated in a chat, too. */
export const SKILLS_AND_PROJECT_FILES_SECTION = partsFor(skills, 'orchestrator').join('\n\n');

/** For every agent, also for one whose own instructions the user has written. */
export const FOREIGN_TEXTS_RULE = foreignTexts.trim();

/** Which fonts, sizes and entrances captions have; windows show it as well. */
export const SUBTITLE_FONT_SECTION = partsFor(editingFonts, 'video-editor').join('\n\n');

/**
 * A shared text is cut by lines such as "<!-- for: orchestrator, video-editor -->", which name the readers of
 * what follows. A part without such a line is for everybody.
 */
function partsFor(section: string, agentId: string): string[] {
  const [forAll = '', ...pieces] = section.split(/^<!-- for: (.*) -->$/m).map((piece) => piece.trim());
  const parts = [forAll];
  for (let at = 0; at < pieces.length; at += 2) {
    if (pieces[at]?.split(', ').includes(agentId)) parts.push(pieces[at + 1] ?? '');
  }
  return parts.filter(Boolean);
}

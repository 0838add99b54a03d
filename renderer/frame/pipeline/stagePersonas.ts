/*
 * Holds the picture and movement of whoever works a stage, and reduces a step's status to what
 * such a picture can show. The table is filled once, when the module loads, and looked up by stage
 * id. A free status string goes through normalizePersonaStatus first, as isPersonaActive takes
 * just the narrowed type.
 */
import { ownValue } from '../../../common/json';
import type { StageId } from '../../../common/pipeline';
import assetGenerator from './personas/asset-generator.svg';
import creativeWriter from './personas/creative-writer.svg';
import editor from './personas/editor.svg';
import generic from './personas/generic.svg';
import plannerDirector from './personas/planner-director.svg';
import promptMaster from './personas/prompt-master.svg';
import publisher from './personas/publisher.svg';
import researcher from './personas/researcher.svg';
import storyboardWriter from './personas/storyboard-writer.svg';

interface StagePersona {
  stageId: StageId;
  imageSrc: string;
  /** The share of the picture's height that is cut off at the bottom. */
  cropBottomRatio: number;
  /** The classes of what moves, at rest and at work. */
  animationProfile: { target: 'overlay'; idle: string; active: string };
}

/** Who works each stage, as a picture. */
export const STAGE_PERSONAS: Record<StageId, StagePersona> = {
  topic: persona('topic', plannerDirector, 'topic'),
  research: persona('research', researcher, 'research'),
  script: persona('script', creativeWriter, 'script'),
  storyboard: persona('storyboard', storyboardWriter, 'storyboard'),
  'assets-prompts': persona('assets-prompts', promptMaster, 'script'),
  assets: persona('assets', assetGenerator, 'assets'),
  'video-synthesis': persona('video-synthesis', editor, 'editor'),
  publish: persona('publish', publisher, 'publish'),
};

/**
 * Must stay a hoisted function declaration, since the table above calls it while the module loads;
 * a const arrow here would throw. The look is apart from the stage id so that stages can share
 * movement: 'assets-prompts' passes 'script' and gets persona-anim--script-idle.
 */
function persona(stageId: StageId, imageSrc: string, look: string): StagePersona {
  return {
    stageId,
    imageSrc,
    cropBottomRatio: 0.18,
    animationProfile: {
      target: 'overlay',
      idle: `persona-anim--${look}-idle`,
      active: `persona-anim--${look}-active`,
    },
  };
}

/** Of an agent that works no stage. */
export const GENERIC_PORTRAIT = generic;

/**
 * Takes any string, so callers must handle undefined for an id without a persona.
 */
export function getStagePersona(stageId: string): StagePersona | undefined {
  return ownValue(STAGE_PERSONAS, stageId);
}

const PERSONA_STATUSES = ['pending', 'running', 'done', 'error', 'skipped', 'stale', 'paused'] as const;
type PersonaStatus = (typeof PERSONA_STATUSES)[number];

/** What a persona shows of its step's status. */
export function normalizePersonaStatus(status: string): PersonaStatus {
  // The match is exact: 'done' stays 'done', while 'Done' or another unlisted word becomes
  // 'pending'.
  return PERSONA_STATUSES.find((known) => known === status) ?? 'pending';
}

export function isPersonaActive(status: PersonaStatus): boolean {
  return status === 'running' || status === 'paused' || status === 'error';
}

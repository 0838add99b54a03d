import type { StoryboardShot } from './StoryboardShot';

/**
 * The words by which a column of a shot table is known. The order counts for whoever takes the first word that
 * a header contains: "镜头" stands before "镜头运动".
 */
export const STORYBOARD_HEADER_ALIASES: readonly [word: string, field: keyof StoryboardShot][] = [
  ['镜头', 'shotNumber'],
  ['#', 'shotNumber'],
  ['shot', 'shotNumber'],
  ['编号', 'shotNumber'],
  ['场景', 'scene'],
  ['画面', 'scene'],
  ['scene', 'scene'],
  ['景别', 'shotType'],
  ['类型', 'shotType'],
  ['shottype', 'shotType'],
  ['运镜', 'cameraMovement'],
  ['镜头运动', 'cameraMovement'],
  ['framing&camera', 'cameraMovement'],
  ['framingcamera', 'cameraMovement'],
  ['画面描述', 'description'],
  ['描述', 'description'],
  ['description', 'description'],
  ['旁白', 'dialogue'],
  ['台词', 'dialogue'],
  ['对话', 'dialogue'],
  ['dialogue', 'dialogue'],
  ['时长', 'duration'],
  ['时间', 'duration'],
  ['duration', 'duration'],
];

/** "Shot Type" is "shottype". */
export function normalizeTableHeader(header: string): string {
  return header.replace(/\s+/g, '').toLowerCase();
}

export function newStoryboardShotId(now = Date.now(), random = Math.random()): string {
  return `shot-${now.toString(36)}-${random.toString(36).slice(2, 6)}`;
}

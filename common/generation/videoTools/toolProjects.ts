import { AI_VIDEO_EDIT_PROJECT_ID } from './aiVideoEdit';
import { LIP_SYNC_PROJECT_ID } from './lipSync';
import { MOTION_REPLICATE_PROJECT_ID } from './motionReplicate';

const TOOL_PROJECT_IDS: readonly unknown[] = [
  AI_VIDEO_EDIT_PROJECT_ID,
  LIP_SYNC_PROJECT_ID,
  MOTION_REPLICATE_PROJECT_ID,
];

/** Whether a tool window keeps its work under this name: no canvas and no record of a project belong to it. */
export function isToolProject(projectId: unknown): boolean {
  return TOOL_PROJECT_IDS.includes(projectId);
}

import {
  type AspectRatio,
  resolveProjectAspectRatio,
  type VisualSpec,
  type VisualSpecPatch,
  type VisualSpecSource,
} from '../../../common/visualSpec';
import { dataOf } from '../dataOf';
import type { ProjectStoreFacts } from './projectStoreFacts';

/** The frame of the open project's pictures and films. */
export function selectAspectRatio({
  visualSpec,
  activeProject,
}: Pick<ProjectStoreFacts, 'visualSpec' | 'activeProject'>): AspectRatio {
  return visualSpec?.aspectRatio ?? resolveProjectAspectRatio(activeProject ?? {});
}

/** Null for a project without one, and when it cannot be read. */
export async function readVisualSpec(projectId: string): Promise<VisualSpec | null> {
  const answer = await appBridge.visualSpec.read({ projectId }).catch(() => undefined);
  return (answer?.success && answer.data) || null;
}

export async function patchVisualSpec(
  projectId: string,
  patch: VisualSpecPatch,
  source: VisualSpecSource = 'user',
): Promise<VisualSpec> {
  return dataOf(
    await appBridge.visualSpec.patch({ projectId, patch, source }),
    'Failed to patch visual spec',
  );
}

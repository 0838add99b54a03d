import type { VisualSpec, VisualSpecPatch, VisualSpecSource } from '../../../common/visualSpec';
import { dataOf } from '../dataOf';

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

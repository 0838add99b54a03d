import { isBegunDocument } from '../../../common/pipeline';
import {
  getPlanFilesForProject,
  isSeriesPlanProject,
  PLAN_FILE_PRIMITIVES,
  type PlanPrimitiveId,
} from '../../../common/storyboard';
import { readPlanArtifact, readProjectById, validatePlanStep } from '../../projects';

export interface PlanFileStatus {
  /** Relative to the project's folder. */
  file: string;
  primitive: PlanPrimitiveId;
  bytes: number;
  ok: boolean;
  /** Not good yet, but more than a heading: somebody has begun to write. */
  isBegun: boolean;
}

/** How the files stand that the project's plan must leave, in the order of planning. */
export async function collectPlanFileStatus(
  projectId: string,
  episodeId?: string,
): Promise<PlanFileStatus[]> {
  const project = await readProjectById(projectId);
  const names = getPlanFilesForProject(project?.projectType, { isSeries: isSeriesPlanProject(project) });
  const options = { episodeIdHint: episodeId };
  const statuses: PlanFileStatus[] = [];
  for (const name of names) {
    const primitive = PLAN_FILE_PRIMITIVES[name];
    const { relativePath, content } = await readPlanArtifact(projectId, name, options);
    const ok = content !== undefined && (await validatePlanStep(projectId, primitive, options)).ok;
    const isBegun = !ok && name !== 'canvas.json' && isBegunDocument(content ?? '');
    const bytes = Buffer.byteLength(content ?? '');
    statuses.push({ file: relativePath, primitive, bytes, ok, isBegun });
  }
  return statuses;
}

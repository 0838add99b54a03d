import type { NavigateFunction } from 'react-router';
import { getPipelineStages, parseStageDocument } from '../../common/pipeline';
import { type ProjectRecord, placeAtWork, placeFields, projectFile } from '../../common/project';
import { t } from '../language';
import {
  collectEarlierStageAttachments,
  isOnScreen,
  projectRoutes,
  useCanvasStore,
  useChatSessionStore,
  usePipelineStore,
  useProjectStore,
} from '../stores';

/** A single scene that holds what the project is about. */
export async function createBlankCanvas({ id: projectId, topic }: ProjectRecord): Promise<void> {
  const about = await appBridge.file.readFile(projectFile(projectId, 'topic.md')).catch(() => undefined);
  const canvas = useCanvasStore.getState();
  if (canvas.loadedProjectId !== projectId || canvas.nodes.length > 0) return;
  canvas.addNode({
    kind: 'canvasScene',
    position: { x: 280, y: 150 },
    data: { label: topic, content: about?.success ? parseStageDocument(about.data.content).content : '' },
  });
}

/** Puts the order to build the canvas into the chat, with all that the stages before have left; the user sends it. */
export async function parseFromStoryboard(project: ProjectRecord, navigate: NavigateFunction): Promise<void> {
  const { id: projectId, pipelineKind } = project;
  const place = placeAtWork(project);
  const stages = getPipelineStages(pipelineKind);
  const stage = stages.find(({ stageId }) => stageId === 'assets');
  const answer = await appBridge.pipeline.listStageDocuments(placeFields(place)).catch(() => undefined);
  const written = new Set(answer?.success ? answer.data.map(({ stageId }) => stageId) : []);
  const attachments = collectEarlierStageAttachments(
    place,
    'assets',
    usePipelineStore.getState().pipelineStatus.steps,
    { kind: pipelineKind, by: 'stageId', onlyWithDocs: written },
  );
  // The order would be for the episode that was opened meanwhile.
  if (!isOnScreen(placeFields(place))) return;
  if (attachments.length > 0) useChatSessionStore.getState().addAttachments(attachments);
  useProjectStore.getState().setChatActionTrigger({
    stageId: 'assets',
    stageName: t('pipeline.stepAssetGraphBuilder'),
    autoSend: false,
    autoSelectSkillId: stage?.defaultSkillDocIds?.[0],
  });
  navigate(projectRoutes.overview(projectId));
}

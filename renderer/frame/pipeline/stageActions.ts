import type { NavigateFunction } from 'react-router';
import { type PipelineStage, stageDocumentFileName } from '../../../common/pipeline';
import { documentPlace, type ProjectRecord, placeAtWork } from '../../../common/project';
import { t } from '../../language';
import {
  type ChatAttachment,
  collectEarlierStageAttachments,
  getDocumentDisplayName,
  getProjectCanvasRoute,
  isStageHidden,
  projectRoutes,
  useChatSessionStore,
  useHiddenStagesStore,
  usePipelineStore,
  useProjectStore,
} from '../../stores';
import { useToastStore } from '../../widgets';
import { createStageDocument, openMarkdownDocument } from '../documentFiles';
import type { StageDocuments } from './useStageDocuments';

/** What a card of the pipeline acts on. */
export interface StageOnCard {
  project: ProjectRecord;
  stage: PipelineStage;
  /** Of all stages. */
  documents: StageDocuments;
  navigate: NavigateFunction;
}

/** Turns the chat to a stage, with what the stages before it have written. */
export function chooseStage(card: StageOnCard): void {
  const { stageId, labelKey } = card.stage;
  useProjectStore.getState().setChatStageContext({ stageId, stageName: t(labelKey) });
  const { setActiveSubAgentStageId, addAttachments } = useChatSessionStore.getState();
  setActiveSubAgentStageId(stageId);
  addAttachments(earlierDocuments(card));
}

/** Prepares the chat to have a stage worked; the user reads the request and sends it. */
export function runStage(card: StageOnCard): void {
  const { project, stage, navigate } = card;
  if (stage.stageId === 'topic') {
    const topic = [project.topic, project.description].filter(Boolean).join('\n\n');
    useChatSessionStore.getState().prepareDraft(t(stage.chatPromptKey, { topic }));
    navigate(projectRoutes.overview(project.id));
    return;
  }
  useChatSessionStore.getState().addAttachments(earlierDocuments(card));
  const { stageId, labelKey } = stage;
  useProjectStore.getState().setChatActionTrigger({ stageId, stageName: t(labelKey), autoSend: false });
  // Where the composer is.
  navigate(projectRoutes.overview(project.id));
}

function earlierDocuments({ project, stage, documents }: StageOnCard): ChatAttachment[] {
  const { hiddenIds } = useHiddenStagesStore.getState();
  const { steps } = usePipelineStore.getState().pipelineStatus;
  return collectEarlierStageAttachments(placeAtWork(project), stage.stageId, steps, {
    kind: project.pipelineKind,
    by: 'stageId',
    skip: (earlier) => isStageHidden(earlier, hiddenIds),
    onlyWithDocs: documents,
  });
}

/** Opens what a stage has made: its document, which may be begun here, or the page that shows its work. */
export async function openStageResult({ project, stage, navigate }: StageOnCard): Promise<void> {
  const { stageId } = stage;
  if (stageId === 'assets' || stageId === 'publish') {
    navigate(stageId === 'assets' ? getProjectCanvasRoute(project) : projectRoutes.preview(project.id));
    return;
  }
  const relativePath = stageDocumentFileName(stageId);
  const displayName = getDocumentDisplayName({ relativePath, translate: t });
  const { projectId, episodeId } = documentPlace(placeAtWork(project), relativePath);
  const document = { projectId, relativePath, episodeId, displayName, navigate };
  const { error } = await createStageDocument({ ...document, stageId });
  if (error || !(await openMarkdownDocument(document))) {
    useToastStore.getState().addToast({ message: error ?? t('common.loadFailed') });
  }
}

/*
 * Watches the project store for a request to the chat and turns it into a draft, a stage context
 * and a choice of skills. A request stays in the store until the chat has the same project and is
 * not busy; then it is cleared and carried out once. The draft is set at once, the skills follow
 * when the catalogue has loaded.
 */
import { useEffect } from 'react';
import { findStageByStageId, stepIdToStageId } from '../../../common/pipeline';
import { resolveAvailableSkillId, type SkillDoc } from '../../../common/skills';
import { t } from '../../language';
import {
  loadSkillCatalog,
  prependAgentMention,
  selectIsChatBusy,
  useChatSessionStore,
  useProjectStore,
} from '../../stores';

/** Prepares the composer for what another part of the window has asked for, once the agents are at rest. */
export function useChatActionTrigger(): void {
  const trigger = useProjectStore((state) => state.chatActionTrigger);
  const project = useProjectStore((state) => state.activeProject);
  // The two stores can be on different projects for a while after a switch. Comparing the ids
  // keeps the draft out of the previous project's chat.
  const isReady = useChatSessionStore((chat) => chat.projectId === project?.id && !selectIsChatBusy(chat));

  useEffect(() => {
    if (!trigger || !project || !isReady) return;
    const { setChatActionTrigger, setChatStageContext } = useProjectStore.getState();
    // At once: it counts only once.
    setChatActionTrigger(null);
    const { stageName, customPrompt, autoSelectSkillId } = trigger;
    const { topic, description, pipelineKind } = project;
    const stageId = stepIdToStageId(trigger.stageId, pipelineKind);
    const stage = findStageByStageId(stageId, pipelineKind);
    // A custom prompt comes first, then the stage's own, then a general sentence for a stage that
    // was not found. Topic and description are joined by a blank line, and a missing one leaves no
    // gap.
    const prompt =
      customPrompt ??
      (stage
        ? t(stage.chatPromptKey, { topic: [topic, description].filter(Boolean).join('\n\n') })
        : `Analyze the current stage: ${stageName} for project: "${topic}"`);

    const { prepareDraft, setActiveSubAgentStageId, setActiveSkills } = useChatSessionStore.getState();
    // A request that brings its own skill mentions no agent; otherwise the stage's agent is put in
    // front.
    prepareDraft(prependAgentMention(prompt, autoSelectSkillId ? undefined : stage?.agentId));
    setActiveSubAgentStageId(stageId);
    setChatStageContext({ stageId, stageName });
    const wanted = autoSelectSkillId ? [autoSelectSkillId] : (stage?.defaultSkillDocIds ?? []);
    // The project may have changed during loading, so it is compared again before the skills are
    // set. Clearing the trigger reruns the effect, but there is no cleanup that would stop this
    // load.
    void loadSkillCatalog().then((catalog) => {
      if (useChatSessionStore.getState().projectId === project.id)
        setActiveSkills(findSkills(wanted, catalog));
    });
  }, [trigger, project, isReady]);
}

/**
 * The result follows the catalogue's order, not that of the ids. Ids that resolve to the same
 * skill give it once, and those without a match drop out.
 */
function findSkills(ids: readonly string[], catalog: readonly SkillDoc[]): SkillDoc[] {
  const available = catalog.map(({ id }) => id);
  const wanted = new Set(ids.map((id) => resolveAvailableSkillId(id, available)));
  return catalog.filter(({ id }) => wanted.has(id));
}

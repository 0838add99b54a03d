/*
 * Offers the settings under which a project's agents work: a menu for the chat model, one for the
 * approval mode, and the context pill. The choices are saved through the project store, and the
 * menus are drawn from the project record and the settings store. Switching to automatic approval
 * also answers what is already waiting in the chat. Failed changes from either menu end in a
 * toast.
 */
import { ChevronDown, ShieldCheck, Zap } from 'lucide-react';
import { memo, useEffect } from 'react';
import { useNavigate } from 'react-router';
import { autoApproveResumeData } from '../../../common/chat';
import { messageOf } from '../../../common/errors';
import type { ProjectRecord } from '../../../common/project';
import { useTranslation } from '../../language';
import {
  offerModels,
  resolveProjectChatModel,
  selectIsStreamingReply,
  shortModelLabel,
  useChatSessionStore,
  useProjectStore,
  useSettingsStore,
} from '../../stores';
import { Button, Menu, type MenuEntry, useToastStore } from '../../widgets';
import { ContextUsagePill } from './ContextUsagePill';

/** How the agents of the project work: with which model, and what they may do unasked. Typing does not draw it anew. */
export const ProjectControls = memo(function ProjectControls({ project }: { project: ProjectRecord }) {
  return (
    <>
      <ChatModelMenu project={project} />
      <ApprovalModeMenu project={project} />
      <ContextUsagePill />
    </>
  );
});

/**
 * An explicit false differs from leaving the flag out: it keeps the menu usable even while an
 * answer comes.
 */
interface ChatModelMenuProps {
  project: ProjectRecord;
  /** The model cannot be changed now; while an answer comes in the chat, when absent. */
  disabled?: boolean;
}

/** The chat model of the project. */
export function ChatModelMenu({ project, disabled }: ChatModelMenuProps) {
  const { t } = useTranslation();
  const isStreaming = useChatSessionStore(selectIsStreamingReply);
  const isLoading = useSettingsStore((state) => state.modelsLoading);
  const catalog = useSettingsStore((state) => state.availableModels);
  const gatewayModels = useSettingsStore((state) => state.gatewayModels);
  // The model of the project changes with them.
  useSettingsStore((state) => state.settings);
  const navigate = useNavigate();
  // The void makes the effect return undefined; React would take a returned promise for a cleanup
  // function.
  useEffect(() => void useSettingsStore.getState().ensureModelsLoaded(), []);

  const models = offerModels('chat', gatewayModels, catalog);
  const value = resolveProjectChatModel(project);
  // Undefined when the project's model is not among those offered, for example before the list has
  // loaded. The button then makes its label from the id alone, and no entry is checked.
  const chosen = models.find(({ id }) => id === value);
  const entries: MenuEntry[] = models.map(({ id, displayName }) => ({
    key: id,
    label: displayName,
    checked: id === value,
    onSelect: () => void tellFailure(useProjectStore.getState().setProjectChatModel(project.id, id)),
  }));
  // A menu without models still says something: that they are loading or, once that is over, where
  // to set them up.
  if (entries.length === 0) {
    entries.push(
      isLoading
        ? { heading: t('chat.modelSelect.loading') }
        : {
            label: t('chat.modelSelect.openSettings'),
            onSelect: () => navigate('/settings', { state: { section: 'api' } }),
          },
    );
  }
  return (
    <Menu
      align="end"
      entries={entries}
      trigger={
        <Button tone="quiet" disabled={disabled ?? isStreaming} title={t('chat.modelSelect.title')}>
          {value ? shortModelLabel(value, chosen?.displayName) : t('chat.modelSelect.label')}
          <ChevronDown size={14} />
        </Button>
      }
    />
  );
}

function ApprovalModeMenu({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation();
  // A project that has never had the setting counts as one that asks for confirmation.
  const isAuto = project.autoApprove === true;
  const modes = [
    { auto: false, Icon: ShieldCheck, label: t('chat.toolApproval.requireConfirm') },
    { auto: true, Icon: Zap, label: t('chat.toolApproval.autoApprove') },
  ];
  const Icon = isAuto ? Zap : ShieldCheck;
  return (
    <Menu
      align="end"
      entries={modes.map((mode) => ({
        label: mode.label,
        icon: <mode.Icon size={16} />,
        checked: mode.auto === isAuto,
        onSelect: () => void tellFailure(setAutoApprove(project.id, mode.auto)),
      }))}
      trigger={
        <Button tone="quiet" title={modes.find(({ auto }) => auto === isAuto)?.label}>
          <Icon size={16} />
          <span className="composer__label">
            {t(isAuto ? 'chat.toolApproval.modeAuto' : 'chat.toolApproval.modeConfirm')}
          </span>
          <ChevronDown size={14} />
        </Button>
      }
    />
  );
}

/** From now on; and what waits at this moment is approved with it. A tool call is left to the user. */
async function setAutoApprove(projectId: string, autoApprove: boolean): Promise<void> {
  // Saved first: if that fails, the error leaves the function here and nothing waiting is
  // approved.
  await useProjectStore.getState().setProjectAutoApprove(projectId, autoApprove);
  // Read after the wait, so that it holds what is pending now. Should another project be open by
  // then, its questions are left alone.
  const chat = useChatSessionStore.getState();
  if (!autoApprove || chat.projectId !== projectId) return;
  // Both are taken before the first answer is sent, so the question answered below is the one that
  // waited at the switch, not one that came up meanwhile.
  const { pendingStageApproval, pendingSupervisorSuspend: question } = chat;
  if (pendingStageApproval) await chat.respondToStageApproval('approve');
  // Some questions have no automatic answer; these stay open.
  const answer = question && autoApproveResumeData(question);
  if (answer) await chat.respondToSupervisorSuspendWithResumeData(question, answer);
}

/**
 * Takes a change that is already under way and turns its rejection into a toast. The promise it
 * returns is then fulfilled either way, which is why the menus can drop it.
 */
async function tellFailure(change: Promise<void>): Promise<void> {
  await change.catch((error) => useToastStore.getState().addToast({ message: messageOf(error) }));
}

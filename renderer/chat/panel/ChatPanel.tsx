/*
 * Draws the chat column for the stage held in the chat store as `activeSubAgentStageId`. The
 * messages, the streaming flag and the pending tool approval are read from that store and handed
 * down as props. A choice in the stage menu writes the new id back to the store, which renders the
 * column again for the other stage. The message list is keyed by project and stage, so switching
 * either mounts a fresh list and drops its local state. A pending tool approval adds a card whose
 * answer goes to the store under the same stage id.
 */
import { ChevronDown, Folder, Lock } from 'lucide-react';
import type { ToolApprovalRequest } from '../../../common/chat';
import type { ProjectRecord } from '../../../common/project';
import { useTranslation } from '../../language';
import {
  chatStageList,
  getProjectTypeLabelKey,
  projectTypeOrGeneral,
  selectActiveSubAgentApproval,
  selectActiveSubAgentMessages,
  useChatSessionStore,
  useHiddenStagesStore,
  useProjectStore,
} from '../../stores';
import { Button, Dot, Menu } from '../../widgets';
import { ToolRequest } from '../bars/ToolRequest';
import { useCopy } from '../parts/FileActions';
import { toolTitle } from '../parts/read/toolKinds';
import { StageIcon } from '../StageIcon';
import { StageMessageList } from './StageMessageList';
import './ChatPanel.css';

/** Beside the project's page: what the agent of one stage was given to do, and what it has answered. */
export function ChatPanel() {
  const project = useProjectStore((state) => state.activeProject);
  // Both flags become data attributes through `|| undefined`: false would be written out as the
  // text "false", while undefined leaves the attribute off, so a plain attribute selector can tell
  // the two apart.
  const isPointedAt = useProjectStore((state) => state.guideHighlight === 'right');
  const stageId = useChatSessionStore((chat) => chat.activeSubAgentStageId);
  const messages = useChatSessionStore(selectActiveSubAgentMessages);
  // Several stages can stream at once, so the flag is looked up by id: with ids `a` and `b`
  // streaming, a panel on `c` gets false.
  const isStreaming = useChatSessionStore((chat) => chat.streamingStageIds.includes(stageId));
  const approval = useChatSessionStore(selectActiveSubAgentApproval);
  const isGateOpen = useChatSessionStore((chat) => chat.interactionGate.active);
  // Stands below the store hooks, because React needs the same hooks in the same order on each
  // render, with or without a project.
  if (!project) return null;
  return (
    <section
      className="chat-panel"
      data-highlight={isPointedAt || undefined}
      data-gate={isGateOpen || undefined}
    >
      <ChatContextBar project={project} />
      <StageChoice project={project} stageId={stageId} />
      <StageMessageList
        key={`${project.id}/${stageId}`}
        project={project}
        stageId={stageId}
        messages={messages}
        isStreaming={isStreaming}
      />
      {approval && <ToolApprovalCard key={approval.toolCallId} stageId={stageId} request={approval} />}
    </section>
  );
}

function ChatContextBar({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation();
  const { copy, isCopied } = useCopy();
  const type = projectTypeOrGeneral(project.projectType);
  // May come back empty for a type; the raw type is then shown in place of a translated label. The
  // type is also part of the tone class below, so a new type needs a style of that name to get its
  // own colour.
  const labelKey = getProjectTypeLabelKey(type);
  return (
    <div className="chat-context">
      <Button
        tone="quiet"
        title={t('chat.copyWorkingDir', { id: project.id })}
        onClick={() => copy(project.id)}
      >
        <Folder size={14} aria-hidden />
        <span>{t('chat.workingDir')}</span>
        <span className="tl-one-line">{isCopied ? `✓ ${t('common.copied')}` : project.id}</span>
      </Button>
      <span className={`chat-context__type project-type-tone--${type}`} title={t('chat.projectType')}>
        {labelKey ? t(labelKey) : type}
      </span>
    </div>
  );
}

/** Whose talk it is: the panel's title is the choice itself. Who works or waits has a sign, also in the closed list. */
function StageChoice({ project, stageId }: { project: ProjectRecord; stageId: string }) {
  const { t } = useTranslation();
  const hiddenIds = useHiddenStagesStore((state) => state.hiddenIds);
  const streamingStageIds = useChatSessionStore((chat) => chat.streamingStageIds);
  const approvals = useChatSessionStore((chat) => chat.pendingApprovals);
  // With no stage approval pending this is undefined, which equals no stage id, so `isWaiting`
  // then rests on the tool approvals alone.
  const reviewedStageId = useChatSessionStore((chat) => chat.pendingStageApproval?.stageId);
  // Depends on the project's pipeline kind and on what the user has hidden, so the list can change
  // while a stage stays chosen.
  const stages = chatStageList(project.pipelineKind, hiddenIds);
  // Undefined when the chosen stage is not in the list, for instance because it is hidden. The
  // trigger then asks to select a stage and shows no icon, while the sign for the chosen id is
  // still worked out.
  const active = stages.find((stage) => stage.stageId === stageId);
  const isWaiting = (id: string) => approvals[id] !== undefined || reviewedStageId === id;
  // Waiting is tested before streaming: a stage that streams and also has a tool approval pending
  // gets the warning dot, since it needs the user. With neither, the result is false, which React
  // draws as nothing.
  const signOf = (id: string) => {
    if (isWaiting(id)) return <Dot tone="warning" />;
    return streamingStageIds.includes(id) && <Dot tone="accent" />;
  };
  // Another agent's tool waits where nobody sees it.
  const isWaitingElsewhere = stages.some(({ stageId: id }) => id !== stageId && approvals[id]);

  // Writes to two stores that must agree: the chat store decides whose messages the panel shows,
  // the project store keeps the stage with its translated name as context. Setting one alone would
  // leave them naming different stages.
  function choose(next: string, stageName: string): void {
    useChatSessionStore.getState().setActiveSubAgentStageId(next);
    useProjectStore.getState().setChatStageContext({ stageId: next, stageName });
  }

  return (
    <Menu
      entries={stages.map(({ stageId: id, labelKey }) => ({
        key: id,
        label: t(labelKey),
        icon: <StageIcon stageId={id} />,
        hint: signOf(id),
        checked: id === stageId,
        onSelect: () => choose(id, t(labelKey)),
      }))}
      trigger={
        <button type="button" className="chat-stage">
          {active && <StageIcon stageId={active.stageId} />}
          <span className="tl-one-line">{active ? t(active.labelKey) : t('chat.selectStage')}</span>
          {signOf(stageId)}
          {isWaitingElsewhere && (
            <small className="chat-stage__waiting">{t('chat.toolApproval.needsConfirmation')}</small>
          )}
          <ChevronDown size={14} aria-hidden />
        </button>
      }
    />
  );
}

/** Lies over the end of the talk, which can still be read. */
function ToolApprovalCard({ stageId, request }: { stageId: string; request: ToolApprovalRequest }) {
  const { t } = useTranslation();
  // Addressed by stage, not by tool call. The card keeps no state of its own: it stays up for as
  // long as the panel's selector yields an approval, and another tool call mounts a new card
  // through its key.
  const answer = (approved: boolean) => useChatSessionStore.getState().respondToApproval(stageId, approved);
  return (
    <div className="tool-approval">
      <section className="tool-approval__card" aria-label={t('chat.toolApproval.title')}>
        <h3>
          <Lock size={16} aria-hidden />
          <small>{t('chat.toolApproval.title')}</small>
          <span className="tl-one-line">{toolTitle(request.toolName)}</span>
        </h3>
        <ToolRequest {...request} />
        <p className="tool-approval__buttons">
          <Button size="large" onClick={() => answer(false)}>
            {t('chat.toolApproval.decline')}
          </Button>
          <Button size="large" tone="primary" onClick={() => answer(true)}>
            {t('chat.toolApproval.run')}
          </Button>
        </p>
      </section>
    </div>
  );
}

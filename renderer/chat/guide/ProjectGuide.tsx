/*
 * Puts together the page of the open project: the talk, the composer below it, and notes about a
 * paused or reattached run. Talk reads the chat store and chooses between a load error, an empty
 * room, the welcome and the message list. Its rows report back through callbacks, which either act
 * on the store at once or open a dialog held in Talk's local state. Actions read the store with
 * getState when they run, so they see its current state and need not be made anew at each draw.
 */
import { CirclePause, MessageSquareWarning } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import type { ChatMessage } from '../../../common/chat';
import type { SkillDoc } from '../../../common/skills';
import { t, useTranslation } from '../../language';
import {
  isFailedReply,
  isMemoryNotice,
  loadSkillCatalog,
  lossWith,
  sayInChat,
  selectIsChatBusy,
  selectVisibleOrchestratorMessages,
  useChatSessionStore,
  usePipelineStore,
  useProjectStore,
} from '../../stores';
import { Button, DeleteDialog, EmptyState, Spinner } from '../../widgets';
import { OrchestratorInput } from '../composer/OrchestratorInput';
import { VirtualChatList } from '../list/VirtualChatList';
import { GuideMessage } from './GuideMessage';
import { GuideWelcome } from './GuideWelcome';
import { RevertDialog } from './RevertDialog';
import { useChatActionTrigger } from './useChatActionTrigger';
import './ProjectGuide.css';

/** The page of an open project: the talk with the orchestrator, who has its film made. */
export function ProjectGuide() {
  // Selects a boolean, not the project, so that edits within the project do not redraw the page.
  const hasProject = useProjectStore((state) => state.activeProject !== null);
  const isGateOpen = useChatSessionStore((chat) => chat.interactionGate.active);
  // Stands before the early return because hooks must run in the same order at each draw. Without
  // a project it does nothing.
  useChatActionTrigger();
  if (!hasProject) return null;
  return (
    <div className="project-guide" data-gate={isGateOpen || undefined}>
      {isGateOpen && <DelegationPaused />}
      <Talk />
      <div className="project-guide__input">
        <ReattachSteps />
        <OrchestratorInput />
      </div>
    </div>
  );
}

/**
 * The order of the returns matters: first a failed load, then an empty talk, and the list only
 * when there are messages to show.
 */
function Talk() {
  const { t } = useTranslation();
  const projectId = useChatSessionStore((chat) => chat.projectId);
  const messages = useChatSessionStore(selectVisibleOrchestratorMessages);
  const streamingMessageId = useChatSessionStore((chat) => chat.streamingMessageId);
  const isBusy = useChatSessionStore(selectIsChatBusy);
  const isRestoring = useChatSessionStore((chat) => chat.reattachPhase === 'restoring');
  const historyError = useChatSessionStore((chat) => chat.historyError);
  const isWorking = usePipelineStore((state) => state.isRunning);
  // The run that waits for the user, taken from the first of three places that holds something:
  // the supervisor's suspension, a stage approval, the topic approval. It is undefined when none
  // does. The list checks for that first, since a message without a workflowRunId would otherwise
  // equal undefined and count as waiting.
  const waitingRunId = useChatSessionStore(
    (chat) =>
      (chat.pendingSupervisorSuspend ?? chat.pendingStageApproval ?? chat.pendingApprovals.topic)?.runId,
  );
  const skillsCatalog = useSkillCatalog();
  const [reverted, setReverted] = useState<ChatMessage>();
  // The loss is kept with the message, so the dialog's text stays as it was at the click even if
  // the run moves on.
  const [deleted, setDeleted] = useState<{ message: ChatMessage; loss: 'work' | 'card' }>();
  // Asks only when deleting would cost more than the message itself, and otherwise deletes at
  // once. The empty dependency list keeps the function the same, which the memo of GuideMessage
  // relies on.
  const remove = useCallback((message: ChatMessage) => {
    const loss = lossWith(message, useChatSessionStore.getState());
    if (loss) setDeleted({ message, loss });
    else deleteMessage(message);
  }, []);
  const retry = useCallback(() => void useChatSessionStore.getState().retryOrchestratorStream(), []);

  // Must come before the check for an empty list, or a history that failed to load would look like
  // a talk that has not begun. The retry needs a project id to load again.
  if (historyError && projectId) {
    return (
      <EmptyState
        icon={<MessageSquareWarning />}
        title={t('chat.failedToLoadHistory')}
        text={historyError}
        action={
          <Button onClick={() => void useChatSessionStore.getState().initForProject(projectId)}>
            {t('common.retry')}
          </Button>
        }
      />
    );
  }
  // While a run is being restored or the pipeline works, messages may still come, so the space
  // stays blank instead of flashing the welcome.
  if (messages.length === 0)
    return isRestoring || isWorking ? <div className="project-guide__room" /> : <GuideWelcome />;

  // Memory notices do not count as the last message: after a failed reply and then a notice, the
  // reply still offers its retry. With nothing but notices this is undefined, and no row gets
  // onRetry or onGoOn.
  const last = messages.findLast((message) => !isMemoryNotice(message));
  return (
    <>
      <VirtualChatList
        key={projectId}
        className="project-guide__stream"
        messages={messages}
        streamingMessageId={streamingMessageId}
        renderMessage={(message, isStreaming) => (
          <GuideMessage
            message={message}
            isStreaming={isStreaming}
            isWaiting={waitingRunId !== undefined && (isStreaming || message.workflowRunId === waitingRunId)}
            projectId={projectId}
            skillsCatalog={skillsCatalog}
            onRetry={message === last && !isBusy && isFailedReply(message) ? retry : undefined}
            onGoOn={message === last && !isBusy ? goOn : undefined}
            onRevert={setReverted}
            onDelete={remove}
          />
        )}
      />
      {deleted && (
        <DeleteDialog
          title={t('chat.deleteConfirmText')}
          onClose={() => setDeleted(undefined)}
          onDelete={() => deleteMessage(deleted.message)}
        >
          {t(deleted.loss === 'work' ? 'chat.deleteEndsWork' : 'chat.deleteTakesCard')}
        </DeleteDialog>
      )}
      {reverted && <RevertDialog message={reverted} onClose={() => setReverted(undefined)} />}
    </>
  );
}

/**
 * Shared by the direct path and the dialog, so both delete by id in the same way.
 */
const deleteMessage = ({ id }: ChatMessage) =>
  void useChatSessionStore.getState().deleteOrchestratorMessage(id);

/** Has work that was broken off taken up again. */
const goOn = () => sayInChat(t('chat.interrupted.goOn'));

const NO_SKILLS: SkillDoc[] = [];

/** For the names of the skills that went along with older messages. */
function useSkillCatalog(): readonly SkillDoc[] {
  const [catalog, setCatalog] = useState(NO_SKILLS);
  // Loads once for each mount. The flag drops a catalogue that arrives after the component has
  // gone; until one arrives the list is empty, and pills fall back to the ids.
  useEffect(() => {
    let isShown = true;
    void loadSkillCatalog().then((skills) => isShown && setCatalog(skills));
    return () => {
      isShown = false;
    };
  }, []);
  return catalog;
}

/** Lies over the talk, so that nothing moves when a question comes. */
function DelegationPaused() {
  const { t } = useTranslation();
  return (
    <p className="delegation-paused">
      <CirclePause size={14} aria-hidden />
      {t('chat.interactionGate.delegationPaused')}
    </p>
  );
}

/**
 * The order here is the order on screen. All three steps stay visible while a phase is set, and
 * the one equal to it gets the spinner: at 'connecting' that is the second. The first column must
 * match the values of reattachPhase exactly.
 */
const REATTACH_STEPS = [
  ['restoring', 'chat.reattachRestoring'],
  ['connecting', 'chat.reattachConnecting'],
  ['waiting-first-chunk', 'chat.reattachWaiting'],
] as const;

/** How far the window is with a run that began without it. What takes a moment only is not told. */
function ReattachSteps() {
  const { t } = useTranslation();
  const phase = useChatSessionStore((chat) => chat.reattachPhase);
  if (!phase) return null;
  return (
    <ol className="reattach-steps" role="status">
      {REATTACH_STEPS.map(([step, labelKey]) => (
        <li key={step} aria-current={step === phase ? 'step' : undefined}>
          {step === phase && <Spinner />}
          {t(labelKey)}
        </li>
      ))}
    </ol>
  );
}

/*
 * Reads the kind of the gate from the chat store and draws the bar that fits it: approval of a
 * stage, leave for a tool, or an answer to a suspended run. A kind whose request is not there
 * draws no question. Typed answers are kept in the store under the key of their question, so they
 * outlast these components, while a new React key gives the next question fresh local state.
 * Answers go back through actions of the same store, and a refused one is told beneath the bar.
 */
import { ChevronDown, CircleAlert, CircleHelp, CirclePause, type LucideIcon } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import {
  formatSuspendPayloadText,
  type StageApprovalRequest,
  type SupervisorSuspendRequest,
  type ToolApprovalRequest,
} from '../../../common/chat';
import { isPlainObject, textOf } from '../../../common/json';
import {
  findStageByStageId,
  normalizeAgentId,
  parseStageDocument,
  stageDocumentFileName,
} from '../../../common/pipeline';
import { episodeOf, placeAtWork, placeNamed } from '../../../common/project';
import { useTranslation } from '../../language';
import {
  projectRoutes,
  stageOfAgent,
  useChatSessionStore,
  useEpisodeTitle,
  usePlace,
  useProjectStore,
} from '../../stores';
import { Button, MarkdownView, Notice, TextArea } from '../../widgets';
import { isNothingInHand } from '../composer/isNothingInHand';
import { openResultFile } from '../parts/FileActions';
import { toolTitle } from '../parts/read/toolKinds';
import { AdaptationOutcome } from './AdaptationOutcome';
import { ChangeList, ChangeSummary } from './ChangeList';
import { ShotList } from './ShotList';
import { ToolRequest } from './ToolRequest';
import './InteractionBar.css';

/** The question that a run of the orchestrator waits with, and the ways to answer it. */
export function InteractionBar() {
  const { t } = useTranslation();
  const kind = useChatSessionStore((chat) => chat.interactionGate.kind);
  const stage = useChatSessionStore((chat) => chat.pendingStageApproval);
  const tool = useChatSessionStore((chat) => chat.pendingApprovals.topic);
  const question = useChatSessionStore((chat) => chat.pendingSupervisorSuspend);
  const refusal = useChatSessionStore((chat) => chat.answerError);
  const bar = useRef<HTMLElement>(null);
  // The question has taken the place of the composer. Whoever was in the middle of a sentence there must not go on in
  // the answer.
  useEffect(() => {
    // The effect depends on the kind alone: typing does not run it again, nor does another
    // question that follows while the kind stays the same.
    if (!kind || !isNothingInHand()) return;
    // Read once from the store without subscribing, as it matters only at the moment when the
    // question appears.
    const isWriting = useChatSessionStore.getState().draftInput.trim() !== '';
    // A bar that offers just buttons has no text field. The section itself takes the focus then,
    // which its tabIndex of -1 makes possible.
    const reply = isWriting ? null : bar.current?.querySelector('textarea');
    (reply ?? bar.current)?.focus({ preventScroll: true });
  }, [kind]);
  return (
    <section
      ref={bar}
      className="interaction-bar"
      tabIndex={-1}
      aria-label={t('chat.interactionGate.waitingHint')}
    >
      {/* Another question begins with an empty reply. */}
      {kind === 'stage_approval' && stage && <StageApprovalBar key={keyOf(stage)} request={stage} />}
      {kind === 'tool_approval' && tool && <ToolApprovalBar key={tool.toolCallId} request={tool} />}
      {kind === 'supervisor_suspend' && question && (
        <SuspendBar key={question.toolCallId} request={question} />
      )}
      {refusal && <Notice tone="danger">{t('chat.answerRefused', { reason: refusal })}</Notice>}
    </section>
  );
}

/**
 * A stage can be asked about again in one run after a revision. The size of the document tells the
 * rounds apart: r/topic/1200 and r/topic/1350 are two questions. The same text serves as the React
 * key and as the address of the draft, so both change together.
 */
function keyOf({ runId, stageId, byteSize }: StageApprovalRequest): string {
  return `${runId}/${stageId}/${byteSize}`;
}

/**
 * Has the shape of useState, but the text is in the store next to the question that it answers.
 * What was typed for one question reads as empty for another, so it cannot be sent to the wrong
 * one.
 */
function useAnswerDraft(to: string) {
  // Selects a string and not the draft object, so a component is drawn again only when its own
  // text changes.
  const text = useChatSessionStore(({ answerDraft }) => (answerDraft?.to === to ? answerDraft.text : ''));
  const { setAnswerDraft } = useChatSessionStore.getState();
  return [text, (next: string) => setAnswerDraft(to, next)] as const;
}

/**
 * Icon is written with a capital because JSX takes a lower-case name for an HTML tag.
 */
interface SummaryProps {
  Icon: LucideIcon;
  children: ReactNode;
  /** At the right. */
  action?: ReactNode;
}

/**
 * The head that the three kinds of question share. It puts the name of the episode before the
 * children when the question is about one that is not open.
 */
function Summary({ Icon, children, action }: SummaryProps) {
  const { t } = useTranslation();
  const elsewhere = useOtherEpisode();
  return (
    <p className="interaction-bar__summary">
      <span className="interaction-bar__hint">
        <Icon size={16} aria-hidden />
        {t('chat.interactionGate.waitingHint')}
      </span>
      <span className="tl-one-line">
        {elsewhere && `${elsewhere} · `}
        {children}
      </span>
      {action}
    </p>
  );
}

/** What the episode is called that the question is about, while another one is open. */
function useOtherEpisode(): string | undefined {
  // The hooks here run at every render, as React demands. When there is nothing to name,
  // useEpisodeTitle is still called, with undefined.
  const open = usePlace();
  const episodeId = useChatSessionStore((chat) => chat.workedEpisodeId);
  // With ep-002 open and a question about ep-001 the title of ep-001 is told. Once ep-001 is
  // opened, or while either of the two is unknown, no title is.
  const isElsewhere = open && episodeId && episodeId !== episodeOf(open);
  return useEpisodeTitle(isElsewhere ? placeNamed({ projectId: open.projectId, episodeId }) : undefined);
}

/**
 * There are two answers: approve, which carries no text, and revise, which carries the trimmed
 * wish. The fold state is local and starts closed, while the wish is kept in the store.
 */
function StageApprovalBar({ request }: { request: StageApprovalRequest }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const [isExpanded, setExpanded] = useState(false);
  const [feedback, setFeedback] = useAnswerDraft(keyOf(request));
  // The defaults stand for a request that leaves these out: the sentence with the counts needs a
  // number of edges, and the summary of changes needs a list to measure.
  const { projectId, stageId, previewFormat, nodeCount, edgeCount = 0, fileName, changes = [] } = request;
  const { respondToStageApproval, openStageApprovalEditor } = useChatSessionStore.getState();
  // A stage that is not found is shown by its bare id in the summary.
  const stage = findStageByStageId(stageId);
  const counts = { nodes: nodeCount, edges: edgeCount };
  const project = useProjectStore((state) => state.activeProject);

  async function openEditor(): Promise<void> {
    // The stage editor knows the documents of a single film; an episode has its own, and a canvas its page.
    const isStageDocument = fileName === stageDocumentFileName(stageId);
    // The file is opened at its own place first. If that does not succeed, or no project is
    // active, control falls through to the stage editor, so the button still leads somewhere.
    if (!isStageDocument && project && (await openResultFile(placeAtWork(project), fileName, navigate)))
      return;
    openStageApprovalEditor();
    // The project comes from the request and not from the active project, so the route belongs to
    // the document that is asked about.
    navigate(projectRoutes.stage(projectId));
  }

  // Compared with undefined, so a canvas with 0 nodes is still told with its count.
  const isCounted = previewFormat === 'json' && nodeCount !== undefined;
  // Nobody approves past a wish that was just typed.
  const hasWish = feedback.trim() !== '';

  // A wish moves the primary tone from approving to revising. Without one revising is disabled,
  // and blanks alone do not count; approving can be pressed in both cases.
  return (
    <>
      <Summary
        Icon={CirclePause}
        action={
          <Button
            tone="quiet"
            className="tl-button--fold"
            aria-expanded={isExpanded}
            onClick={() => setExpanded(!isExpanded)}
          >
            {t(isExpanded ? 'chat.interactionGate.collapsePreview' : 'chat.interactionGate.expandPreview')}
            <ChevronDown size={14} className="interaction-bar__chevron" />
          </Button>
        }
      >
        {t('chat.interactionGate.stageSummary', {
          stage: stage ? t(stage.labelKey) : stageId,
          fileName: isCounted ? `${fileName} · ${t('chat.stageApproval.nodeCount', counts)}` : fileName,
        })}
      </Summary>
      {changes.length > 0 && !isExpanded && <ChangeSummary changes={changes} />}
      {isExpanded && <StagePreview request={request} onOpen={openEditor} />}
      <div className="interaction-bar__answer">
        <TextArea
          rows={2}
          placeholder={t('chat.stageApproval.feedbackPlaceholder')}
          aria-label={t('chat.stageApproval.feedbackPlaceholder')}
          value={feedback}
          onChange={({ target }) => setFeedback(target.value)}
          onKeyDown={sendWith(() => hasWish && respondToStageApproval('revise', feedback.trim()))}
        />
        <Button size="large" onClick={openEditor}>
          {t('chat.stageApproval.openEditor')}
        </Button>
        <Button
          size="large"
          tone={hasWish ? 'primary' : 'plain'}
          disabled={!hasWish}
          onClick={() => respondToStageApproval('revise', feedback.trim())}
        >
          {t('chat.stageApproval.revise')}
        </Button>
        <Button
          size="large"
          tone={hasWish ? 'plain' : 'primary'}
          onClick={() => respondToStageApproval('approve')}
        >
          {t('chat.stageApproval.approve')}
        </Button>
      </div>
    </>
  );
}

/** What waits for approval, as its readers know it. */
function StagePreview({ request, onOpen }: { request: StageApprovalRequest; onOpen: () => void }) {
  const { t } = useTranslation();
  const { preview, previewFormat, byteSize, shots = [], changes = [] } = request;
  // The JSON itself is not shown. The changes and shots that came with the request take its place,
  // and a canvas without shots says so.
  if (previewFormat === 'json') {
    return (
      <div className="interaction-bar__document">
        {changes.length > 0 && <ChangeList changes={changes} />}
        {shots.length > 0 ? <ShotList shots={shots} /> : <p>{t('chat.shots.none')}</p>}
      </div>
    );
  }
  // byteSize counts bytes, so the preview has to be measured in UTF-8 too. A Chinese character is
  // usually one unit of a string's length but three bytes: 1000 of them have a length of 1000 and
  // 3000 bytes, and comparing the length would call a whole text cut.
  const isCut = new TextEncoder().encode(preview).length < byteSize;
  return (
    <div className="interaction-bar__document">
      <MarkdownView content={parseStageDocument(preview).content} />
      {isCut && (
        <Button tone="quiet" onClick={onOpen}>
          {t('chat.stageApproval.readOn')}
        </Button>
      )}
    </div>
  );
}

/**
 * The answer is a plain yes or no without text, so this bar keeps no draft.
 */
function ToolApprovalBar({ request }: { request: ToolApprovalRequest }) {
  const { t } = useTranslation();
  const { toolName, askedBy } = request;
  // askedBy may be missing, or may belong to no stage; the summary then begins with the tool. The
  // id is normalized first because stages are looked up by that form.
  const stage = askedBy ? stageOfAgent(normalizeAgentId(askedBy)) : undefined;
  // 'topic' is the same slot that InteractionBar reads the pending request from; the two have to
  // stay alike.
  const answer = (approved: boolean) => useChatSessionStore.getState().respondToApproval('topic', approved);
  return (
    <>
      <Summary Icon={CircleAlert}>
        {stage && `${t(stage.labelKey)} · `}
        {t('chat.interactionGate.toolSummary', { toolName: toolTitle(toolName) })}
      </Summary>
      <ToolRequest {...request} />
      <div className="interaction-bar__answer">
        <Button size="large" tone="primary" onClick={() => answer(true)}>
          {t('common.confirm')}
        </Button>
        <Button size="large" onClick={() => answer(false)}>
          {t('chat.toolApproval.decline')}
        </Button>
      </div>
    </>
  );
}

/**
 * The payload is shown as Markdown above the answer. The answer is either free text or, for an
 * adaptation, a choice between two decisions.
 */
function SuspendBar({ request }: { request: SupervisorSuspendRequest }) {
  const { t } = useTranslation();
  const { toolName, suspendPayload } = request;
  // This name switches three things together: the title, the outcome that is drawn, and the kind
  // of answer that goes back.
  const isAdaptation = toolName === 'confirm_short_drama_adaptation';
  // The second argument of the other translation is its fallback: a tool without a text of its own
  // here is called by its general title.
  const name = isAdaptation
    ? t('chat.adaptationConfirm.title')
    : t(`chat.interactionGate.${toolName}`, toolTitle(toolName));
  return (
    <>
      <Summary Icon={CircleHelp}>
        {name} · {t('chat.interactionGate.suspendSummary')}
      </Summary>
      <div className="interaction-bar__text">
        <MarkdownView content={formatSuspendPayloadText(suspendPayload)} />
      </div>
      {isAdaptation && <AdaptationOutcome projectId={request.projectId} payload={suspendPayload} />}
      {isAdaptation ? <AdaptationAnswer request={request} /> : <ReplyAnswer to={request.toolCallId} />}
    </>
  );
}

function ReplyAnswer({ to }: { to: string }) {
  const { t } = useTranslation();
  const [reply, setReply] = useAnswerDraft(to);
  // The button and the keyboard share this. The check for blanks is needed here as well, since a
  // disabled button does not stop the keys. The reply goes out as typed, without trimming.
  const send = () => reply.trim() && useChatSessionStore.getState().respondToSupervisorSuspend(reply);
  return (
    <div className="interaction-bar__answer">
      <TextArea
        rows={2}
        placeholder={t('chat.supervisorSuspend.placeholder')}
        aria-label={t('chat.supervisorSuspend.placeholder')}
        value={reply}
        onChange={({ target }) => setReply(target.value)}
        onKeyDown={sendWith(send)}
      />
      <Button size="large" tone="primary" disabled={!reply.trim()} onClick={send}>
        {t('chat.supervisorSuspend.submit')}
      </Button>
    </div>
  );
}

/** The answer names the one proposal that the user has seen. */
function AdaptationAnswer({ request }: { request: SupervisorSuspendRequest }) {
  const { t } = useTranslation();
  // A payload that is no plain object yields neither an error nor a hash, so the bar can still be
  // drawn.
  const { error, proposalHash = '' } = isPlainObject(request.suspendPayload) ? request.suspendPayload : {};
  // An empty hash disables both buttons: no decision can be sent that does not say which proposal
  // it is about.
  const hash = textOf(proposalHash) ?? '';
  // Both decisions take the same way and differ in one word. The whole request goes along, and the
  // hash ties the decision to its proposal.
  const decide = (decision: 'accept_recommended' | 'keep_existing') =>
    useChatSessionStore
      .getState()
      .respondToSupervisorSuspendWithResumeData(request, { decision, proposalHash: hash });
  return (
    <>
      {textOf(error) && <Notice tone="danger">{textOf(error)}</Notice>}
      <div className="interaction-bar__answer">
        <Button size="large" tone="primary" disabled={!hash} onClick={() => decide('accept_recommended')}>
          {t('chat.adaptationConfirm.accept')}
        </Button>
        <Button size="large" disabled={!hash} onClick={() => decide('keep_existing')}>
          {t('chat.adaptationConfirm.keep')}
        </Button>
      </div>
    </>
  );
}

/** As in the composer: Enter makes a new line, with Command or Control it sends. */
function sendWith(send: () => unknown) {
  // The result of send is ignored, so callers may pass a short-circuit such as hasWish && … that
  // sends nothing when there is no text.
  return (event: React.KeyboardEvent) => {
    // While an input method is composing, Enter confirms the characters being chosen, and must not
    // send a half-written answer.
    if (event.nativeEvent.isComposing || event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return;
    // Keeps the browser from handling the same key press in the text field too.
    event.preventDefault();
    send();
  };
}

/*
 * Renders two lists of rows for a chat message: work handed to agents, and the milestones of a
 * plan. Each row turns an agent id into a pipeline stage through useStageOf, which depends on the
 * pipeline kind of the active project, and shows the bare id when no stage is found. A press on a
 * row's head goes through openStageChat, which writes to the chat and project stores; without a
 * stage the press does nothing. Whether a brief is unfolded is state of its own row.
 */
import { ChevronDown } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import type { PhaseMilestone } from '../../../common/chat';
import { textOf, tryParseJson } from '../../../common/json';
import { findStageByAgentId, normalizeAgentId, type PipelineStage } from '../../../common/pipeline';
import { useTranslation } from '../../language';
import { useChatSessionStore, useProjectStore } from '../../stores';
import { Dot, joinClassNames, type Tone } from '../../widgets';
import { StageIcon } from '../StageIcon';
import { FoldedFault } from './FoldedFault';
import { explainEnd } from './MessageEndCard';
import { delegatedAgentId, readBrief } from './read/delegations';
import type { CallState, Delegation } from './read/readMessage';
import { callSign } from './ToolLines';

/** Work that was handed to other agents, one under the other. */
export function DelegationList({ delegations }: { delegations: readonly Delegation[] }) {
  const { t } = useTranslation();
  // Stands after the hook, so that the hooks run in the same order whether the list is empty or
  // not.
  if (delegations.length === 0) return null;
  return (
    <section className="work">
      <h4 className="work__kind">{t('chat.delegation.cardKind')}</h4>
      <ul className="work-list work-list--columns">
        {delegations.map((delegation, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: in the order of their calls
          <DelegationRow key={at} delegation={delegation} />
        ))}
      </ul>
    </section>
  );
}

/**
 * Typed over the whole of CallState, so a new state does not compile until it has a tone and a
 * text here. The texts are translation keys, not words to show.
 */
const STATES: Record<CallState, { tone: Tone; text: string }> = {
  running: { tone: 'accent', text: 'chat.delegation.statusRunning' },
  complete: { tone: 'success', text: 'chat.delegation.statusComplete' },
  error: { tone: 'danger', text: 'chat.delegation.statusError' },
  stopped: { tone: 'plain', text: 'chat.interrupted.title' },
};

/**
 * Not a CallState: the row derives it from the chat store while the call itself still counts as
 * running.
 */
const WAITING = { tone: 'warning', text: 'chat.delegation.statusWaiting' } as const;

const UNCHANGED = { tone: 'plain', text: 'chat.delegation.statusUnchanged' } as const;

function DelegationRow({ delegation }: { delegation: Delegation }) {
  const { t } = useTranslation();
  // Ties the button of the brief to the panel it unfolds, and differs from row to row.
  const panel = useId();
  const [isOpen, setOpen] = useState(false);
  const { call, state, milestones, reason } = delegation;
  const agentId = delegatedAgentId(delegation);
  const stage = useStageOf(agentId);
  const brief = readBrief(call);
  // Its document lies before the user.
  const isWaiting = useChatSessionStore(
    (chat) => state === 'running' && !!stage && chat.pendingStageApproval?.stageId === stage.stageId,
  );
  // The last milestone stands for the outcome, and only once the call is complete; until then the
  // row names no file.
  const file = state === 'complete' ? milestones.at(-1) : undefined;
  // Waiting comes first, then unchanged, then the plain state. The first two cannot meet, since
  // waiting needs a running call and a file needs a complete one. A complete call whose last
  // milestone is unchanged thus gets the plain tone instead of success.
  const { tone, text } = isWaiting ? WAITING : file?.isUnchanged ? UNCHANGED : STATES[state];
  return (
    <li className={joinClassNames('work-row', `work-row--${isWaiting ? 'waiting' : state}`)}>
      <button type="button" className="work-row__head" onClick={() => stage && openStageChat(stage)}>
        {stage && <StageIcon stageId={stage.stageId} />}
        <span className="work-row__name">{stage ? t(stage.labelKey) : agentId}</span>
      </button>
      {brief && (
        <button
          type="button"
          className="work-row__brief"
          aria-expanded={isOpen}
          aria-controls={panel}
          onClick={() => setOpen(!isOpen)}
        >
          <span className="tl-one-line">{brief}</span>
          <ChevronDown size={14} />
        </button>
      )}
      {file?.fileName && <span className="work-row__file tl-one-line">{file.fileName}</span>}
      <span className="work-row__state">
        <Dot tone={tone} />
        {t(text)}
      </span>
      {reason && <FoldedFault className="work-row__error" text={explainEnd(reason)} />}
      {isOpen && (
        <pre id={panel} className="work-row__input">
          {prettyPrint(call.content)}
        </pre>
      )}
    </li>
  );
}

function prettyPrint(content: string): string {
  const value = tryParseJson(content);
  // Content that does not parse is shown as it came. The test is for undefined and not for
  // falsiness, so a parsed 0 or false still counts as a value.
  return value === undefined ? content : JSON.stringify(value, null, 2);
}

interface StepListProps {
  steps: readonly (PhaseMilestone | undefined)[];
  /** What was at work is no more. */
  isStopped: boolean;
}

/** The steps of the plan, as far as they have come. One that cannot be read says so. */
export function StepList({ steps, isStopped }: StepListProps) {
  return (
    <ul className="work-list">
      {steps.map((step, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they only come, in one order
        <StepRow key={at} step={step} isStopped={isStopped} />
      ))}
    </ul>
  );
}

function StepRow({ step, isStopped }: { step: PhaseMilestone | undefined; isStopped: boolean }) {
  const { t } = useTranslation();
  // Must come before the early return below, as a hook may not be skipped from one render to the
  // next. For an unreadable step it is given undefined and finds no stage.
  const stage = useStageOf(step && normalizeAgentId(step.agentId));
  if (!step) return <li className="work-row work-row--invalid">{t('chat.phaseMilestone.invalid')}</li>;

  const { stepIndex, agentId, fileName, lineCount, status, errorMessage, isUnchanged } = step;
  const label = stage ? t(stage.labelKey) : agentId;
  // Compared with undefined, so a file of 0 lines still tells its count. Without a count this is
  // false, which the filter below drops.
  const lines = lineCount !== undefined && t('chat.phaseMilestone.lines', { count: lineCount });
  const found = isUnchanged ? t('chat.delegation.statusUnchanged') : lines;
  // With the file "a.md" and 12 lines this is "a.md · " and the translated count; an unchanged
  // file tells that in place of the count. A failed step or one without a file name has no detail.
  const detail: ReactNode = status !== 'error' && fileName && [fileName, found].filter(Boolean).join(' · ');
  return (
    <li className={joinClassNames('work-row', `work-row--${status}`)}>
      <button
        type="button"
        className="work-row__head work-row__head--whole"
        onClick={() => stage && openStageChat(stage)}
      >
        <span className="work-row__index tl-figures">{stepIndex}</span>
        <span className="work-row__name">
          {[t('chat.phaseMilestone.step', { index: stepIndex }), label].filter(Boolean).join(' · ')}
        </span>
        {detail && <span className="work-row__detail tl-one-line">{detail}</span>}
        <span className="work-row__state" title={t(`chat.phaseMilestone.${status}`)}>
          {callSign(isStopped && status === 'running' ? 'stopped' : status)}
        </span>
      </button>
      {status === 'error' && textOf(errorMessage) && (
        <FoldedFault className="work-row__error" text={explainEnd(errorMessage!)} />
      )}
    </li>
  );
}

function useStageOf(agentId: string | undefined): PipelineStage | undefined {
  const kind = useProjectStore((state) => state.activeProject?.pipelineKind);
  // An empty or absent id is not looked up at all. The kind is undefined while no project is open.
  return agentId ? findStageByAgentId(agentId, kind) : undefined;
}

/** Shows the chat of the agent who works the stage, beside the page. */
function openStageChat({ stageId, stepName }: PipelineStage): void {
  useChatSessionStore.getState().setActiveSubAgentStageId(stageId);
  const { setChatStageContext, setRightPanelMode, rightPanelVisible, toggleRightPanel } =
    useProjectStore.getState();
  setChatStageContext({ stageId, stageName: stepName });
  setRightPanelMode('chat');
  // A toggle and not a setter, so it may be called only when the panel was hidden; on a visible
  // panel it would do the opposite.
  if (!rightPanelVisible) toggleRightPanel();
}

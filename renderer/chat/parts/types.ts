import type { GatewayTrouble, MessagePart } from '../../../common/chat';

/** How much of the tools' work a message shows. */
export type ToolDetailMode = 'summary' | 'expanded';

/** What `MessageParts` shows: all that an agent said and did in one message. */
export interface MessagePartsProps {
  /** Those to show (`getDisplayParts`), not always the stored ones. The same list as before means: nothing new. */
  parts: readonly MessagePart[];
  /** The episode that it is about. */
  episodeId?: string;
  /** While the message is still being written. */
  isStreaming?: boolean;
  /** "summary" unless said otherwise. */
  toolDetailMode?: ToolDetailMode;
  /** Groups what was handed to other agents. Only the talk with the orchestrator does. */
  showDelegationBlocks?: boolean;
  /** The agent who wrote the message as a step of a workflow. */
  workflowAgentId?: string;
  /** The stored message says that it was broken off. */
  persistedInterrupted?: boolean;
  /** Another stream took this one's place. */
  streamSuperseded?: boolean;
  /** Yes unless said otherwise. */
  showSkillLoadCards?: boolean;
  /** When the message was written, as an ISO time: a finished canvas counts only the runs that began after it. */
  timestamp?: string;
  /** Asks for the reply again. There only when that is possible now; stands in the card of the failure. */
  onRetry?: () => void;
  /** Takes up again what was broken off. */
  onGoOn?: () => void;
}

/** What `WorkNow` shows beside the sender's name, so that the text does not move when a tool comes and goes. */
export interface WorkNowProps {
  trouble: GatewayTrouble | undefined;
  parts: readonly MessagePart[];
}

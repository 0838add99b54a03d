/*
 * Draws one message from its parts. readMessage sorts them into a view: lines of activity,
 * delegations and calls come first, then the rows in order, then cards for a bad ending. Row picks
 * the component for a row's kind. The episode reaches everything below through EpisodeOfMessage,
 * and pictures named in the text get their addresses from the active project.
 */
import { type ComponentProps, memo, useMemo } from 'react';
import { toPageUrl } from '../../../common/assets';
import { useTranslation } from '../../language';
import { useProjectStore } from '../../stores';
import { MarkdownView, type MarkdownViewProps, useTurn } from '../../widgets';
import { CanvasReadyCard } from './CanvasReadyCard';
import { ContextMemoryNoticeView } from './ContextMemoryNoticeView';
import { FilmProjectCard } from './FilmProjectCard';
import { explainEnd, MessageEndCard } from './MessageEndCard';
import { hasBrokenOff, type MessageRow, readMessage, toolAtWork } from './read/readMessage';
import { toResultUrl } from './read/resultKinds';
import { ImageResults } from './results/MediaResults';
import { ResultView } from './results/ResultView';
import { StructuredResultCard } from './StructuredResultCard';
import { ToolCallLines, ToolLines } from './ToolLines';
import type { MessagePartsProps, WorkNowProps } from './types';
import { EpisodeOfMessage } from './usePlaceOfPart';
import { DelegationList, StepList } from './WorkList';
import './MessageParts.css';

/** All that an agent said and did in one message: what happened in a few faint words, then text and results in order. */
export const MessageParts = memo(function MessageParts(props: MessagePartsProps) {
  // What remains after these five goes to readMessage whole, so isStreaming and workflowAgentId,
  // though also read below, must stay in it.
  const { parts, episodeId, timestamp, onRetry, onGoOn, ...options } = props;
  const { isStreaming = false, workflowAgentId } = options;
  const view = readMessage(parts, options);
  const urlTransform = useProjectAddresses();
  const { rows, ends } = view;
  // Worked out once from all the ends, but only the step lists make use of it.
  const isStopped = hasBrokenOff(ends);
  return (
    <EpisodeOfMessage value={episodeId}>
      <div className="message-parts" data-streaming={isStreaming || undefined}>
        <ToolLines view={view} />
        <DelegationList delegations={view.delegations} />
        <ToolCallLines calls={view.calls} agentId={workflowAgentId} />
        {rows.map((row, at) => (
          <Row
            key={row.key}
            row={row}
            distance={rows.length - 1 - at}
            isStreaming={isStreaming && row === rows.at(-1)}
            isStopped={isStopped}
            timestamp={timestamp}
            urlTransform={urlTransform}
          />
        ))}
        {isStreaming && rows.at(-1)?.kind !== 'text' && <TypingDots />}
        {ends.map((end, at) => (
          <MessageEndCard
            // biome-ignore lint/suspicious/noArrayIndexKey: they only come, and in one order
            key={at}
            end={end}
            onRetry={at === 0 ? onRetry : undefined}
            onGoOn={onGoOn}
          />
        ))}
      </div>
    </EpisodeOfMessage>
  );
});

interface RowProps {
  row: MessageRow;
  /** How many rows are below it. */
  distance: number;
  /**
   * True for the last row of a streaming message at most, so the texts above it are drawn as
   * finished.
   */
  isStreaming: boolean;
  /** Nothing of it goes on any more. */
  isStopped: boolean;
  /**
   * Only the canvas card uses it, as the time of writing.
   */
  timestamp?: string;
  urlTransform: MarkdownViewProps['urlTransform'];
}

function Row({ row, distance, isStreaming, isStopped, timestamp, urlTransform }: RowProps) {
  const text = (content: string) => (
    <MarkdownView content={content} isAnimating={isStreaming} readFrom="end" urlTransform={urlTransform} />
  );
  switch (row.kind) {
    case 'text':
      return text(row.text);
    case 'data':
      return <StructuredResultCard data={row.data} text={row.text} />;
    case 'steps':
      return <StepList steps={row.steps} isStopped={isStopped} />;
    case 'canvas':
      return <CanvasReadyCard milestone={row.milestone} writtenAt={timestamp} />;
    case 'pictures':
      return <ToolPictures urls={row.urls} />;
    case 'result':
      return <ResultInTurn distance={distance} part={row.part} call={row.call} count={row.count} />;
    case 'decision':
      return <p className="user-decision">{row.text}</p>;
    case 'memory':
      return <ContextMemoryNoticeView notice={row.notice} />;
    case 'film':
      return <FilmProjectCard notice={row.notice} />;
    // A check for the compiler: a new kind of row without a case above no longer narrows to never,
    // and the build fails here.
    default:
      return row satisfies never;
  }
}

/** What an agent was shown by a tool. */
function ToolPictures({ urls }: { urls: readonly string[] }) {
  const { t } = useTranslation();
  return <ImageResults urls={urls.map(toPageUrl)} nameOf={(count) => t('chat.toolPicture', { count })} />;
}

/** So many results are drawn at once. */
const RESULTS_AT_ONCE = 40;

/** A message may have thousands: the last are there at once, where the reader begins. */
function ResultInTurn({ distance, ...result }: ComponentProps<typeof ResultView> & { distance: number }) {
  // The distance counts rows of every kind, not results alone. Of 100 rows, the last 40, at
  // distances 0 to 39, are due at once; results among the 60 above are left to useTurn, which is
  // given their distance.
  const isDue = useTurn(distance < RESULTS_AT_ONCE, distance, 1 / RESULTS_AT_ONCE);
  return isDue && <ResultView {...result} />;
}

/** An agent names the project's pictures by their paths. */
function useProjectAddresses(): MarkdownViewProps['urlTransform'] {
  const projectId = useProjectStore((state) => state.activeProject?.id ?? '');
  // The function stays the same object while the project does, so a new drawing does not hand each
  // text a changed prop. Links, and pictures for which toResultUrl finds nothing, keep their
  // address.
  return useMemo(
    () => (address, kind) => (kind === 'picture' && toResultUrl(projectId, address)) || address,
    [projectId],
  );
}

/** Stands beside the sender's name. */
export function WorkNow({ parts, trouble }: WorkNowProps) {
  const { t } = useTranslation();
  // Trouble comes before the tool at work: during a retry the attempt is named, and the tool is
  // not.
  if (trouble) {
    return (
      <span className="tool-at-work" title={trouble.reason && explainEnd(trouble.reason)} role="status">
        {t('chat.streamRetrying', { attempt: trouble.attempt })}
      </span>
    );
  }
  const name = toolAtWork(parts);
  return name ? <span className="tool-at-work">▸ {name}</span> : null;
}

/**
 * Drawn while a message streams and its last row is not text, which includes a message that has no
 * rows yet. Growing text shows by itself that work goes on.
 */
function TypingDots() {
  const { t } = useTranslation();
  return (
    <span className="typing-dots" role="img" aria-label={t('chat.running')}>
      <i />
      <i />
      <i />
    </span>
  );
}

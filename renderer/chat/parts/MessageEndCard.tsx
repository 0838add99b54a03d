/*
 * Turns the bad end of a message into a card. An interruption has a branch of its own, with counts
 * and the names of pending work. Errors and warnings pass through explainEnd, whose sentence is
 * shown, while the raw text goes into the hint if it differs. The buttons lead to a retry, to
 * going on or to the settings.
 */
import { CirclePause, RotateCw, TriangleAlert } from 'lucide-react';
import { useNavigate } from 'react-router';
import {
  explainModelError,
  INCOMPLETE_DELEGATION,
  isForSettings,
  STREAM_IDLE_TIMEOUT,
  STREAM_INCOMPLETE_WARNING,
} from '../../../common/chat';
import { ownValue } from '../../../common/json';
import { findStageByAgentId, isSubAgentToolName, normalizeAgentId } from '../../../common/pipeline';
import { t, useTranslation } from '../../language';
import { Button } from '../../widgets';
import { FoldedFault } from './FoldedFault';
import { ResultCard } from './ResultCard';
import type { MessageEnd } from './read/readMessage';

const STREAM_CODES: Readonly<Record<string, string>> = {
  [STREAM_IDLE_TIMEOUT]: 'chat.streamIdleTimeout',
  [INCOMPLETE_DELEGATION]: 'chat.streamIncompleteDelegation',
  [STREAM_INCOMPLETE_WARNING]: 'chat.streamIncompleteWarning',
};

/** What a lost connection is called where it is noticed. */
const LOST_CONNECTION =
  /\b(terminated|fetch failed|other side closed|socket hang up|UND_ERR_\w+|ECONN\w+|ENOTFOUND|ETIMEDOUT|EAI_AGAIN)\b/i;

/** The words for how a stream ended. */
export function explainEnd(text: string): string {
  // The whole trimmed text has to be a code; one inside a longer text falls through to the tests
  // below. A lost connection is tested before the model errors and so wins over them.
  const key = ownValue(STREAM_CODES, text.trim());
  if (key) return t(key);
  if (LOST_CONNECTION.test(text)) return t('chat.connectionLost');
  return explainModelError(text, t);
}

/** An agent goes by the name on its card. */
function nameOfTool(name: string): string {
  // The prefix "agent-" is cut before the stage is looked up. A tool that is no sub-agent, or an
  // agent without a stage, keeps its raw name.
  const stage = isSubAgentToolName(name)
    ? findStageByAgentId(normalizeAgentId(name.replace(/^agent-/, '')))
    : undefined;
  return stage ? t(stage.labelKey) : name;
}

interface MessageEndCardProps {
  end: MessageEnd;
  onRetry?: () => void;
  /** For one that was broken off. */
  onGoOn?: () => void;
}

/** Closes a message that has not ended well, and says what to do next. */
export function MessageEndCard({ end, onRetry, onGoOn }: MessageEndCardProps) {
  useTranslation();
  const navigate = useNavigate();
  // Stays undefined without onRetry, which lets an interrupted message fall back to the button for
  // going on. If both handlers are given, only the retry is shown.
  const retry = onRetry && (
    <Button onClick={onRetry}>
      <RotateCw size={14} />
      {t('chat.streamRetry')}
    </Button>
  );
  if (end.kind === 'interrupted') {
    const { completed, total, pending } = end;
    // Doubles go before the cut to three: pending calls of A, A, A, B and C name all three agents,
    // where cutting first would name A alone.
    const names = [...new Set(pending.map(nameOfTool))].slice(0, 3).join(t('chat.interrupted.separator'));
    return (
      <ResultCard
        sign={<CirclePause size={20} />}
        title={t('chat.interrupted.title')}
        detail={
          total === 0 ? (
            t('chat.interrupted.textAlone')
          ) : (
            <>
              {t(`chat.interrupted.${names ? 'textPending' : 'text'}`, { completed, total, names })}
              <br />
              {t('chat.interrupted.hint')}
            </>
          )
        }
      >
        {retry ?? (onGoOn && <Button onClick={onGoOn}>{t('chat.interrupted.goOn')}</Button>)}
      </ResultCard>
    );
  }
  const isError = end.kind === 'error';
  const text = explainEnd(end.text);
  return (
    <ResultCard
      tone={isError ? 'danger' : 'warning'}
      role={isError ? 'alert' : undefined}
      sign={<TriangleAlert size={20} />}
      title={t(isError ? 'chat.generationFailed' : 'chat.streamIncompleteWarningTitle')}
      detail={<FoldedFault text={text} />}
      hint={text === end.text ? undefined : end.text}
    >
      {isForSettings(end.text) && (
        <Button onClick={() => navigate('/settings', { state: { section: 'api' } })}>
          {t('chat.openSettings')}
        </Button>
      )}
      {retry}
    </ResultCard>
  );
}

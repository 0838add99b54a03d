/*
 * Tells the user what one or more waiting tool calls will do. Each call becomes a sentence through
 * toolSentence, equal sentences are told once, and a change to a film is drawn by FilmChangeList.
 * The raw arguments follow in a ToolLine.
 */
import { Wrench } from 'lucide-react';
import type { ToolApprovalRequest } from '../../../common/chat';
import { useTranslation } from '../../language';
import { spellOutArgs } from '../parts/read/toolRecords';
import { ToolLine } from '../parts/ToolLine';
import { FilmChangeList } from './FilmChangeList';
import { toolSentence } from './toolSentence';
import './ToolRequest.css';

/**
 * Counted after equal sentences are merged: of 23 different ones 20 are shown, and the last line
 * tells of 3 more.
 */
const MOST_SENTENCES = 20;

/** What tools want to do. Their arguments are there for those who read them. */
export function ToolRequest({
  toolName,
  args,
  others = [],
  film,
}: Pick<ToolApprovalRequest, 'toolName' | 'args' | 'others' | 'film'>) {
  const { t } = useTranslation();
  // The first call is joined with the others, so a single request and a group take the same path.
  const calls = [{ toolName, args }, ...others];
  // Many small changes to one page say the same.
  const sentences = [...new Set(calls.map((call) => toolSentence(call.toolName, call.args)))];
  // Unlike the sentences, equal arguments are not merged. Calls with nothing to spell out are
  // dropped, and if none is left the line is not drawn.
  const texts = calls.map((call) => spellOutArgs(call.args)).filter(Boolean);
  return (
    <div className="tool-request">
      <div className="tool-request__calls">
        {sentences.slice(0, MOST_SENTENCES).map((sentence) => (
          <p key={sentence}>{sentence}</p>
        ))}
        {sentences.length > MOST_SENTENCES && (
          <p>{t('chat.toolApproval.more', { count: sentences.length - MOST_SENTENCES })}</p>
        )}
      </div>
      {toolName === 'generate_sfx' && <p>{t('chat.toolApproval.allSounds')}</p>}
      {film && <FilmChangeList film={film} />}
      {texts.length > 0 && (
        <ToolLine icon={<Wrench size={14} />} label={t('chat.toolApproval.arguments')}>
          {() => <pre>{texts.join('\n\n')}</pre>}
        </ToolLine>
      )}
    </div>
  );
}

import { Wrench } from 'lucide-react';
import type { ToolApprovalRequest } from '../../../common/chat';
import { useTranslation } from '../../language';
import { spellOutArgs } from '../parts/read/toolRecords';
import { ToolLine } from '../parts/ToolLine';
import { FilmChangeList } from './FilmChangeList';
import { toolSentence } from './toolSentence';
import './ToolRequest.css';

/** What a tool wants to do. Its arguments are there for those who read them. */
export function ToolRequest({
  toolName,
  args,
  film,
}: Pick<ToolApprovalRequest, 'toolName' | 'args' | 'film'>) {
  const { t } = useTranslation();
  return (
    <div className="tool-request">
      <p>{toolSentence(toolName, args)}</p>
      {film && <FilmChangeList film={film} />}
      {args && (
        <ToolLine icon={<Wrench size={14} />} label={t('chat.toolApproval.arguments')}>
          {() => <pre>{spellOutArgs(args)}</pre>}
        </ToolLine>
      )}
    </div>
  );
}

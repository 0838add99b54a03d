import type { CanvasChange } from '../../../common/chat';
import { cutText } from '../../../common/text';
import { useTranslation } from '../../language';
import './ChangeList.css';

const MOST_NAMED = 4;
const MOST_SIGNS = 20;

/** What an agent has changed on a canvas, in a line; first what the user himself had written there. */
export function ChangeSummary({ changes }: { changes: readonly CanvasChange[] }) {
  const { t } = useTranslation();
  const nameOf = useChangeName();
  const own = changes.filter(({ isByUser }) => isByUser);
  const others = changes.filter(({ isByUser }) => !isByUser);
  const tell = (key: string, told: readonly CanvasChange[]) => {
    const names = [...new Set(told.map((change) => nameOf(change, wordsOf(change))))];
    const more = names.length > MOST_NAMED ? t('chat.changes.more', { count: names.length }) : '';
    return t(`chat.changes.${key}`, { names: names.slice(0, MOST_NAMED).join(t('chat.changes.and')) + more });
  };
  return (
    <div className="change-summary">
      {own.length > 0 && <p className="change-summary__own">{tell('own', own)}</p>}
      {others.length > 0 && <p>{tell('others', others)}</p>}
    </div>
  );
}

/** The shots may have other numbers in the film than on the canvas: who agrees to lose one must know which. */
function wordsOf({ shotId, field, before, after }: CanvasChange): string {
  if (shotId === undefined || field !== undefined || after !== undefined || !before) return '';
  const start = cutText(before, MOST_SIGNS);
  return ` “${start}${start === before ? '' : '…'}”`;
}

/** The same, each with what stood there before. */
export function ChangeList({ changes }: { changes: readonly CanvasChange[] }) {
  const nameOf = useChangeName();
  return (
    <ul className="change-list">
      {changes.map((change) => (
        <li key={`${change.nodeId}/${change.shotId}/${change.field}`}>
          <b>{nameOf(change)}</b>
          {change.before && <del>{change.before}</del>}
          {change.after && <ins>{change.after}</ins>}
        </li>
      ))}
    </ul>
  );
}

function useChangeName() {
  const { t } = useTranslation();
  return ({ name, shotId, field, after }: CanvasChange, words = '') => {
    const what = shotId === undefined ? name : t('chat.changes.shot', { number: name });
    const how = field ?? (after === undefined ? 'gone' : 'new');
    return `${what}${words} · ${t(`chat.changes.fields.${how}`)}`;
  };
}

import type { ReactNode } from 'react';
import type { AnchorStatus } from '../../../../common/series';
import { useTranslation } from '../../../language';
import { type AnchorKind, explainRefusal, isMissing, type SeriesFacts } from '../../../stores';
import { Button, Thumbnail } from '../../../widgets';

/** One reference picture of the series. */
export interface StockPicture {
  key: string;
  /** Those of one owner stand together. */
  ownerId: string;
  name: string;
  status: AnchorStatus;
  url?: string;
  /** Why the last attempt has failed. */
  failure?: string;
}

interface AnchorStockProps {
  kind: AnchorKind;
  title: string;
  /** The way to the page where they all are. */
  link: ReactNode;
  pictures: readonly StockPicture[];
  facts: SeriesFacts;
  /** Orders what is missing; absent where the series does not offer it. */
  onGenerateMissing?: () => void;
}

const ORDER: Record<AnchorStatus, number> = { failed: 0, missing: 0, generating: 1, ready: 2 };
const SIZE = 44;
/** More never stand in one line. */
const MOST = 14;

/** A line of what there is, what is missing first, and the press that makes it. */
export function AnchorStock(props: AnchorStockProps) {
  const { kind, title, link, pictures, facts, onGenerateMissing } = props;
  const { t } = useTranslation();
  const text = (key: string, values?: Record<string, string | number>) =>
    t(`shortDrama.overview.${key}`, values);
  const shown = [...pictures].sort((a, b) => ORDER[a.status] - ORDER[b.status]).slice(0, MOST);
  const count = pictures.filter(({ status }) => isMissing(status)).length;
  const label = kind === 'character' ? 'batchGenerateCharacterAnchors' : 'batchGenerateLocationAnchors';
  const batch = facts.batchAnchorSummary[kind];
  const summary = batch === 'under way' ? undefined : batch;
  const outcome = [
    summary && text('batchResult', { ...summary, reason: '', kind: text(`batchKind.${kind}`) }),
    summary?.reason
      ? explainRefusal(summary.reason)
      : shown.find(({ status, failure }) => status === 'failed' && failure)?.failure,
  ]
    .filter(Boolean)
    .join(' · ');

  return (
    <section className="series-stock tl-card">
      <h3>{title}</h3>
      {link}
      {shown.length > 0 && (
        <ul className="series-stock__pictures">
          {shown.map(({ key, ownerId, name, status, url }, index) => (
            <li
              key={key}
              title={name}
              data-status={status}
              data-joined={ownerId === shown[index - 1]?.ownerId || undefined}
            >
              {url && status === 'ready' ? (
                <Thumbnail url={url} width={SIZE} alt={name}>
                  {[...name][0]}
                </Thumbnail>
              ) : (
                [...name][0]
              )}
            </li>
          ))}
        </ul>
      )}
      {onGenerateMissing && (
        <div className="series-stock__foot">
          <Button
            tone={count > 0 ? 'primary' : 'plain'}
            disabled={count === 0 || batch === 'under way'}
            onClick={onGenerateMissing}
          >
            {text(label, { count })}
          </Button>
          {outcome && <span role="status">{outcome}</span>}
        </div>
      )}
    </section>
  );
}

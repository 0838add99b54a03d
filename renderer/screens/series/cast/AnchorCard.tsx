import type { ReactNode } from 'react';
import type { AnchorStatus } from '../../../../common/series';
import { useTranslation } from '../../../language';
import { Button, joinClassNames, NodeShimmer, Spinner, Thumbnail } from '../../../widgets';
import './cast.css';

interface AnchorCardProps {
  name: string;
  badge?: ReactNode;
  /** Its reference picture. */
  url: string | undefined;
  status: AnchorStatus;
  /** How wide the picture is drawn. */
  width: number;
  /** Why the last order was refused. */
  refusal?: string;
  generateLabel: string;
  /** Absent where nothing can be ordered. */
  onGenerate?: () => void;
  /** Beside the name. The last one opens the editor: so does the whole card. */
  actions: ReactNode;
  /** Lines under the name. */
  children: ReactNode;
  /** Follows the state of the picture. */
  aside?: ReactNode;
  /** The picture keeps its middle; that of a character is a sheet with the face at the top. */
  isPlace?: boolean;
}

const TONES: Partial<Record<AnchorStatus, string>> = {
  missing: 'warning',
  generating: 'accent',
  failed: 'danger',
};

/** A face or a place of a series. While it has no picture, the card invites to make it. */
export function AnchorCard(props: AnchorCardProps) {
  const {
    name,
    badge,
    url,
    status,
    width,
    refusal,
    generateLabel,
    onGenerate,
    actions,
    children,
    aside,
    isPlace,
  } = props;
  const { t } = useTranslation();
  const isGenerating = status === 'generating';
  const hollow = (
    <div className="tl-hollow" data-status={status}>
      <span className="series-card__initial" aria-hidden="true">
        {[...name][0] ?? '?'}
      </span>
      <Button disabled={!onGenerate} onClick={onGenerate}>
        {generateLabel}
      </Button>
      {refusal && (
        <small className="tl-few-lines" role="alert" title={refusal}>
          {refusal}
        </small>
      )}
    </div>
  );
  return (
    <article className={joinClassNames('series-card', !isPlace && 'series-card--face')} aria-label={name}>
      <div className="series-card__picture">
        {isGenerating ? (
          <Making />
        ) : url ? (
          <Thumbnail url={url} width={width} alt={name}>
            {hollow}
          </Thumbnail>
        ) : (
          hollow
        )}
      </div>
      <div className="series-card__body">
        <h3 className="series-card__name">
          <span className="tl-one-line" title={name}>
            {name}
          </span>
          {badge}
        </h3>
        <span className="series-card__actions">{actions}</span>
        {children}
        {refusal && url ? (
          <p className="series-card__status tl-one-line" role="alert" title={refusal}>
            <span data-tone="danger">{refusal}</span>
          </p>
        ) : (
          <p className="series-card__status tl-one-line">
            <span data-tone={TONES[status]}>{t(`shortDrama.characters.anchorStatus.${status}`, status)}</span>
            {aside}
          </p>
        )}
      </div>
    </article>
  );
}

function Making() {
  const { t } = useTranslation();
  const label = t('shortDrama.characters.generatingAnchor');
  return (
    <>
      <NodeShimmer ariaLabel={label} />
      <span className="series-card__making" aria-hidden="true">
        <Spinner />
        {label}
      </span>
    </>
  );
}

/*
 * Asks the share store for the user's own canvases when the card appears and lists them with date
 * and review status. The store holds the items, the loading flag and the error; this card only
 * reads them. A press on an entry opens that template's page.
 */
import { useEffect } from 'react';
import { useNavigate } from 'react-router';
import type { CanvasTemplateSummary } from '../../../common/canvas';
import { RoomButton } from '../../frame';
import { useTranslation } from '../../language';
import { useCanvasShareStore } from '../../stores';
import { Badge, type Tone } from '../../widgets';
import { Card } from '../Card';
import './MyCanvasShares.css';

/**
 * The Record type demands a tone for each review status, so a newly added status fails the type
 * check until it has one here.
 */
const STATUS_TONES: Record<CanvasTemplateSummary['reviewStatus'], Tone> = {
  pending: 'warning',
  approved: 'success',
  rejected: 'danger',
  archived: 'plain',
};

/** The canvases that the user has shared as templates, and what their review says. */
export function MyCanvasShares() {
  const { t } = useTranslation();
  const { mineItems, loading, error, listMine } = useCanvasShareStore();
  // An effect may return nothing but a cleanup function, so void drops the promise that listMine
  // would hand back.
  useEffect(() => void listMine(), [listMine]);
  // Decides between text and list. Items already there stay visible during a reload and below an
  // error; the loading text appears only when there is nothing to list. With an error and no
  // items, the error stands alone, so that a failed request does not read as an empty list.
  const isEmpty = mineItems.length === 0;

  return (
    <Card title={t('account.myCanvasShares.title')}>
      {error && <p role="alert">{error}</p>}
      {isEmpty && !error && (
        <p className="my-canvas-shares__none">
          {t(loading ? 'common.loading' : 'account.myCanvasShares.empty')}
        </p>
      )}
      {!isEmpty && (
        <ul className="my-canvas-shares">
          {mineItems.map((share) => (
            <li key={share.id}>
              <Share share={share} />
            </li>
          ))}
        </ul>
      )}
    </Card>
  );
}

function Share({ share }: { share: CanvasTemplateSummary }) {
  const { t, language } = useTranslation();
  const navigate = useNavigate();
  // Follows the language chosen in the app rather than the system's, and the local time zone, so
  // the day may differ from the one in a UTC timestamp.
  const date = new Date(share.submittedAt).toLocaleDateString(language);
  // The reason for a refusal is shown only while the status is 'rejected'; one that is still
  // present under another status stays hidden.
  return (
    <RoomButton
      label={share.title}
      showsLabel
      className="my-canvas-shares__share"
      onClick={() => navigate(`/canvas-templates/${share.id}`)}
    >
      <span className="my-canvas-shares__cover">
        <img
          src={share.coverThumbnailUrl}
          alt=""
          loading="lazy"
          // A cover that cannot be loaded leaves its place empty.
          onError={({ currentTarget }) => currentTarget.remove()}
        />
      </span>
      <span className="my-canvas-shares__text">
        <strong className="tl-one-line">{share.title}</strong>
        <small className="tl-one-line">
          {share.categoryName} · {date}
        </small>
        {share.reviewStatus === 'rejected' && share.rejectReason && <small>{share.rejectReason}</small>}
      </span>
      <span className={`my-canvas-shares__badge--${share.reviewStatus}`}>
        <Badge tone={STATUS_TONES[share.reviewStatus]}>
          {t(`account.myCanvasShares.status.${share.reviewStatus}`)}
        </Badge>
      </span>
    </RoomButton>
  );
}

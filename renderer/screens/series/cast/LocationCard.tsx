/*
 * Draws a place in one light as a card on top of AnchorCard, with the time of day as its line of
 * text. It keeps no state; picture and status come from the variant, the name from the location,
 * and orders and edits go up through callbacks.
 */
import { Pencil, RefreshCw } from 'lucide-react';
import { timeOfPlace } from '../../../../common/series';
import { useTranslation } from '../../../language';
import type { LightOfPlace } from '../../../stores';
import { IconButton, onSinglePress } from '../../../widgets';
import { AnchorCard } from './AnchorCard';

interface LocationCardProps {
  light: LightOfPlace;
  /** How wide its picture is drawn. */
  width: number;
  /**
   * Takes precedence over the stored status, so the card shows the work from the moment the order
   * is sent.
   */
  isGenerating: boolean;
  refusal?: string;
  /** Absent while nothing can be ordered. */
  onGenerate?: () => void;
  onEdit: () => void;
}

/** A place by one time of day. */
export function LocationCard(props: LocationCardProps) {
  const { light, width, isGenerating, refusal, onGenerate, onEdit } = props;
  const [location, variant] = light;
  const { t } = useTranslation();
  const text = (key: string) => t(`shortDrama.locations.${key}`);
  // The button for another picture needs a present one and no work under way. Without a picture,
  // AnchorCard still receives the same order function and label. While nothing can be ordered, for
  // instance with an empty prompt, the button stays in view but is disabled.
  return (
    <AnchorCard
      name={location.name}
      url={variant.anchorImageUrl}
      status={isGenerating ? 'generating' : variant.anchorStatus}
      width={width}
      refusal={refusal}
      generateLabel={text('generateAnchor')}
      onGenerate={onGenerate}
      isPlace
      actions={
        <>
          {variant.anchorImageUrl && !isGenerating && (
            <IconButton
              className="series-card__press"
              label={text('generateAnchor')}
              disabled={!onGenerate}
              onClick={onGenerate}
            >
              <RefreshCw size={16} />
            </IconButton>
          )}
          <IconButton
            className="series-card__edit"
            label={text('editAnchor')}
            onClick={onSinglePress(onEdit)}
          >
            <Pencil size={16} />
          </IconButton>
        </>
      }
    >
      <p className="series-card__facts tl-one-line">{timeOfPlace(variant, t)}</p>
    </AnchorCard>
  );
}

/*
 * Shows the reference picture at a fixed width in one of three states: being made, present, or
 * absent. Making goes first, so an existing picture gives way to the shimmer while a new one is on
 * its way.
 */
import type { AnchorStatus } from '../../../../common/series';
import { useTranslation } from '../../../language';
import { joinClassNames, Spinner, Thumbnail } from '../../../widgets';

interface AnchorSheetProps {
  url: string | undefined;
  name: string;
  status: AnchorStatus;
  /**
   * Decides on the shimmer by itself; the status serves just for the text and mark of the empty
   * state.
   */
  isMaking: boolean;
  /** One picture, not a sheet of views. */
  isPlain?: boolean;
}

/** Of `.character-editor__sheet`. */
const WIDTH = 348;

/** The whole reference picture beside its form. What is being made has its shape already. */
export function AnchorSheet({ url, name, status, isMaking, isPlain }: AnchorSheetProps) {
  const { t } = useTranslation();
  // Used twice: alone when there is no address, and as the child handed to the thumbnail.
  const empty = (
    <div className="tl-hollow" data-status={status}>
      {t(`shortDrama.characters.anchorStatus.${status}`, status)}
    </div>
  );
  // The picture mark falls back to undefined because React leaves such an attribute out, whereas
  // false would be written as text and still match a selector for its presence. A plain picture
  // shimmers as one block, a sheet as four.
  return (
    <div
      className={joinClassNames('character-editor__sheet', isPlain && 'character-editor__sheet--plain')}
      data-has-picture={(url && !isMaking) || undefined}
    >
      {isMaking ? (
        <>
          <div className="character-editor__shimmer">
            <i />
            {!isPlain && (
              <>
                <i />
                <i />
                <i />
              </>
            )}
          </div>
          <span className="series-card__making" role="status">
            <Spinner />
            {t('shortDrama.characters.generatingAnchor')}
          </span>
        </>
      ) : url ? (
        <Thumbnail url={url} width={WIDTH} alt={name}>
          {empty}
        </Thumbnail>
      ) : (
        empty
      )}
    </div>
  );
}

/*
 * Lists what each platform answered once an article was sent, and lets the user pick the refused
 * ones again. The results arrive with the publication, while the platform names are read from the
 * usePublications store. canTryAgain decides which targets the button takes up; pressing it only
 * rewrites the stored choice for this place, and sends nothing.
 */
import { type Place, placeKey } from '../../../common/project';
import { useTranslation } from '../../language';
import { openExternal } from '../../stores';
import { Button } from '../../widgets';
import {
  canTryAgain,
  nameOfPlatform,
  type Publication,
  type PublishTargetResult,
  usePublications,
} from './usePublications';

const toneOf = ({ success, uncertain }: PublishTargetResult) =>
  success ? 'success' : uncertain ? 'warning' : 'danger';
/**
 * Keyed by what toneOf returns, so a new tone needs a sign here too.
 */
const SIGNS = { success: '✓', warning: '?', danger: '✗' };

/** How it ended on each platform. */
export function PublishResults({ place, publication }: { place: Place; publication: Publication }) {
  const { t } = useTranslation();
  const platforms = usePublications((state) => state.platforms);
  const { results } = publication;
  if (results.length === 0) return null;
  // A target with a draft is left out although its success is false: with a published, b refused
  // and c saved as a draft, failed is ['b'].
  const failed = results.filter(canTryAgain).map(({ target }) => target);
  const said = ({ success, uncertain, draftUrl, error }: PublishTargetResult) => {
    if (uncertain) return `${t('publishing.uncertain')} · ${t('publishing.uncertainText')}`;
    if (success) return t(draftUrl ? 'publishing.draftSaved' : 'publishing.published');
    return error || t('publishing.unknownError');
  };
  return (
    <section className="publish__results">
      <h3>{t('publishing.results')}</h3>
      <ul>
        {results.map((result) => {
          const { target, draftUrl } = result;
          return (
            <li key={target} data-tone={toneOf(result)}>
              <span>
                {SIGNS[toneOf(result)]} <strong>{nameOfPlatform(platforms, target)}</strong> {said(result)}
              </span>
              {draftUrl && (
                <Button tone="quiet" onClick={() => void openExternal(draftUrl)}>
                  {t('publishing.view')}
                </Button>
              )}
            </li>
          );
        })}
      </ul>
      {failed.length > 0 && (
        <Button
          onClick={() => {
            // change replaces whole fields, so the uncertain results must be handed over again or
            // they would be lost. With a uncertain and b refused, targets becomes ['b'] and
            // results keeps a alone, which also takes this button away.
            const uncertain = results.filter((result) => result.uncertain);
            const retry = { targets: failed, results: uncertain, outcome: undefined };
            usePublications.getState().change(placeKey(place), retry);
          }}
        >
          {t('publishing.retryFailed')}
        </Button>
      )}
    </section>
  );
}

/*
 * Shows what an edit would do to a film: its length, the media that come and go with their file
 * names, and the captions that change. The parts about length and media are left out when the
 * FilmChange says nothing of them, while the sentence about captions stands even when none differ.
 * MediaNames groups the media by kind.
 */
import type { FilmChange } from '../../../common/compositions';
import { formatMinutesSeconds, quoteNames } from '../../../common/text';
import { useTranslation } from '../../language';
import './ChangeList.css';
import { MediaNames } from './MediaNames';

/** How long a film will be, and which of its captions read otherwise then. */
export function FilmChangeList({ film }: { film: FilmChange }) {
  const { t, language } = useTranslation();
  const { before, after, captions } = film;
  // Rounded to a tenth: 12.34 is told as 12.3, and 9.96 as 10.
  const seconds = (count: number) => t('chat.shots.seconds', { count: Math.round(count * 10) / 10 });
  // From 12 to 10 both lengths stand with an arrow between them. With 9 and 9 the length stands
  // once, in the sentence for a film that stays as long.
  const hasNewLength = before !== undefined && after !== undefined && before !== after;
  const length = [hasNewLength && seconds(before), after && seconds(after)].filter(Boolean).join(' → ');
  return (
    <>
      {length && (
        <p>{t(before === after ? 'chat.filmChange.sameLength' : 'chat.filmChange.length', { length })}</p>
      )}
      {(['added', 'removed'] as const).map((change) => {
        const media = film[change];
        // For 'added' this reads addedFiles; the const assertion keeps the key a literal type that
        // the compiler can check.
        const files = film[`${change}Files` as const];
        if (!media) return null;
        return (
          <p key={change} className="media-names">
            {t(`chat.filmChange.${change}`)}
            <MediaNames media={media} />
            {files && <span className="media-names__files">{quoteNames(files, language)}</span>}
          </p>
        );
      })}
      <p>
        {t(captions.length > 0 ? 'chat.filmChange.captions' : 'chat.filmChange.sameCaptions', {
          count: captions.length,
        })}
      </p>
      {captions.length > 0 && (
        <ul className="change-list change-list--captions">
          {captions.map(({ at, before: old, after: next }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: several may stand at one time, and none of them moves
            <li key={index}>
              <b>{formatMinutesSeconds(at)}</b>
              {old && <del>{old}</del>}
              {next && <ins>{next}</ins>}
            </li>
          ))}
        </ul>
      )}
    </>
  );
}

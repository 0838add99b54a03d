/*
 * Looks up a rendered film from the window's query and plays it in a loop. The `outputPath` is
 * turned into an address on the local asset server and tested there before the player gets it. A
 * missing path, a server that gives no address and a film that cannot be fetched all end in the
 * same empty state.
 */
import { Clapperboard } from 'lucide-react';
import { toLocalPath } from '../../../common/paths';
import { useTranslation } from '../../language';
import { useLoaded } from '../../stores';
import { EmptyState, Spinner, UnifiedVideoPlayer } from '../../widgets';
import './FilmPreview.css';

/** Plays the film that a project was rendered to. */
export function FilmPreview({ query }: { query: URLSearchParams }) {
  const { t } = useTranslation();
  const film = useLoaded('film', () => findFilm(query.get('outputPath')));
  return (
    <div className="film-preview">
      <header>
        <small>{t('tools.filmPreview.over')}</small>
        <h1 className="tl-one-line">{query.get('projectId') || t('common.appName')}</h1>
      </header>
      {film.state === 'loading' && <Spinner label={t('common.loading')} />}
      {film.state === 'ready' && film.value && (
        <UnifiedVideoPlayer src={film.value} ariaLabel={t('tools.filmPreview.over')} controls="below" loop />
      )}
      {(film.state === 'failed' || (film.state === 'ready' && !film.value)) && (
        <EmptyState
          icon={<Clapperboard size={28} strokeWidth={1.4} />}
          title={t('tools.filmPreview.none')}
          text={t('tools.filmPreview.noneHint')}
        />
      )}
    </div>
  );
}

/** Its address, when it is a file that the media server serves. */
async function findFilm(outputPath: string | null): Promise<string | undefined> {
  // A missing or empty `outputPath` skips the conversion, and the server is not asked at all.
  const path = outputPath && toLocalPath(outputPath);
  if (!path) return undefined;
  const server = await appBridge.file.getAssetServerUrl();
  if (!server.success || !server.data.baseUrl) return undefined;
  // A film that was rendered anew lies under the same name.
  const address = `${server.data.baseUrl}/?path=${encodeURIComponent(path)}&v=${Date.now()}`;
  // HEAD fetches the status without the film itself. A status such as 404 gives undefined, while a
  // request that cannot be made rejects and puts the load in its failed state; the view treats
  // both alike.
  const { ok } = await fetch(address, { method: 'HEAD', credentials: 'include' });
  return ok ? address : undefined;
}

/*
 * Serves local audio files under two custom schemes. Each handler parses its URL, turns the result
 * into a path and passes that to createLocalFileResponse along with the request's headers. A URL
 * that does not parse is answered with 400, an id without a stored path with 404, and whatever
 * throws on the way becomes a 500 in the shared wrapper.
 */
import { messageOf } from '../../../common/errors';
import { type SchemeAnswer, type SchemeRequest, schemes } from '../../../platform/desktop';
import { createLocalFileResponse } from '../../../platform/files';
import { resolveJianyingCachePath } from '../own/jianyingCachePaths';
import { userSfxCatalogService } from '../sfxCatalog';
import { parseJianyingCacheUrl, parseSfxlibUrl } from './sfxAudioUrls';

/** Lets the windows play the user's own sounds, and those that an editing program keeps. */
export function registerSfxAudioProtocols(): void {
  schemes.handle(
    'sfxlib',
    answerOr('sfxlib', 'Failed to load SFX', async ({ url, headers }) => {
      const id = parseSfxlibUrl(url);
      // The service is read at each request, because the schemes are registered before the library
      // opens. Until then even a well-formed address gets 400.
      if (!id || !userSfxCatalogService) return { status: 400, body: 'Invalid sfxlib URL' };
      const file = userSfxCatalogService.getById(id)?.localPath;
      return file ? createLocalFileResponse({ headers }, file) : { status: 404, body: 'SFX entry not found' };
    }),
  );
  schemes.handle(
    'jianying-cache',
    answerOr('jianying-cache', 'Failed to load cache file', async ({ url, headers }) => {
      const path = parseJianyingCacheUrl(url);
      if (!path) return { status: 400, body: 'Invalid jianying-cache URL' };
      return createLocalFileResponse({ headers }, await resolveJianyingCachePath(path));
    }),
  );
}

function answerOr(scheme: string, fallback: string, work: (request: SchemeRequest) => Promise<SchemeAnswer>) {
  return async (request: SchemeRequest): Promise<SchemeAnswer> => {
    try {
      // Without `await` a rejection would leave the try block uncaught, and no 500 would be
      // answered.
      return await work(request);
    } catch (error) {
      console.error(`[${scheme}://] ERROR`, error);
      return { status: 500, body: messageOf(error, fallback) };
    }
  };
}

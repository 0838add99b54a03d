/*
 * Warns in a toast about Markdown documents with unsaved text. The keys come from the store of
 * unsaved texts; those of the project or the episode become display names, and without any no
 * toast appears.
 */
import type { PlaceFields } from '../../../common/project';
import { t } from '../../language';
import { useToastStore } from '../../widgets';
import { getDocumentDisplayName } from './documentNames';
import { textKey, useUnsavedTexts } from './useUnsavedTexts';

/** Agents read files: whoever asks them learns which documents hold more than that. */
export function tellUnsavedTexts({ projectId, episodeId }: PlaceFields): void {
  // An empty path leaves the closing slash on both prefixes, so an id that merely begins alike
  // does not match.
  const folders = [textKey({ projectId, path: '' }), textKey({ projectId, episodeId, path: '' })];
  const names = useUnsavedTexts.getState().keys.flatMap((key) => {
    const folder = folders.find((start) => key.startsWith(start));
    if (!folder || !key.endsWith('.md')) return [];
    return getDocumentDisplayName({ relativePath: key.slice(folder.length), translate: t });
  });
  if (names.length === 0) return;
  const message = t('chat.unsavedTexts', { names: names.join(t('chat.interrupted.separator')) });
  useToastStore.getState().addToast({ message, tone: 'warning', duration: 8000 });
}

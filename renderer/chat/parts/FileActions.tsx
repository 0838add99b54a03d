/*
 * Offers to copy or open a path that an agent wrote, and decides how such a path is opened. The
 * path first loses its size note and is then resolved against the place of the message part. From
 * there it goes to an editor, the canvas page, the deck view or a reveal through the bridge. False
 * comes back where nothing could be opened, and the component turns that into a toast.
 */
import { useState } from 'react';
import { type NavigateFunction, useNavigate } from 'react-router';
import type { AskOf } from '../../../bridge';
import { toProjectRelativePath } from '../../../common/assets';
import { baseNameOf } from '../../../common/paths';
import { documentPlace, type Place, projectFile } from '../../../common/project';
import { openJsonDocument, openMarkdownDocument, showFile } from '../../frame';
import { useTranslation } from '../../language';
import { openCanvas, structuredFileKind } from '../../stores';
import { Button, useExpiry, useToastStore } from '../../widgets';
import { usePlaceOfPart } from './usePlaceOfPart';

interface FileActionsProps {
  path: string;
  /** In a list of many. */
  isQuiet?: boolean;
}

const COPIED_SHOWN_MS = 1500;

/** What can be done with a file that an agent names: its path copied, or the file itself opened. */
export function FileActions({ path, isQuiet }: FileActionsProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const place = usePlaceOfPart();
  const { copy, isCopied } = useCopy();
  const clean = withoutSizeNote(path);

  async function open(): Promise<void> {
    // Without a place there is nothing to resolve the path against, so that counts as not found
    // too.
    if (!place || !(await openResultFile(place, clean, navigate))) {
      useToastStore.getState().addToast({ message: t('chat.fileNotFound', { path: baseNameOf(clean) }) });
    }
  }

  return (
    <>
      <Button tone="quiet" onClick={() => copy(clean)}>
        {t(isCopied ? 'chat.pathCopied' : 'chat.copyPath')}
      </Button>
      <Button tone={isQuiet ? 'quiet' : 'plain'} onClick={open}>
        {t('common.open')}
      </Button>
    </>
  );
}

/** Copies a text, and says so for a moment. */
export function useCopy() {
  /** Counts the copies, so that each begins its time anew. */
  const [copies, setCopies] = useState(0);
  useExpiry(copies, COPIED_SHOWN_MS, () => setCopies(0));
  return {
    isCopied: copies > 0,
    // A refused clipboard leaves the count as it was, so a failed copy is not announced.
    copy: (text: string) =>
      navigator.clipboard.writeText(text).then(
        () => setCopies((before) => before + 1),
        () => {},
      ),
  };
}

/** "a.md (2048 bytes)" is the file "a.md". */
export function withoutSizeNote(path: string): string {
  // Only a bracket at the very end whose last word is byte or bytes is cut, so "notes (draft).md"
  // stays whole.
  return path.replace(/\s*\([^()]*bytes?\)\s*$/i, '').trim();
}

/** Documents open in their editors, the canvas on its page, any other file where it lies. */
export async function openResultFile(
  about: Place,
  path: string,
  navigate: NavigateFunction,
): Promise<boolean> {
  const { projectId } = about;
  const relativePath = toProjectRelativePath(projectId, path).replace(/^\.\//, '');
  // A path that is still absolute here, such as "/tmp/a.md" or "C:\a.md", counts as outside the
  // project and skips editors and canvas.
  const isInside = !/^(\/|[a-z]:)/i.test(relativePath);
  const inEpisode = documentPlace(about, relativePath);
  const inProject = projectFile(projectId, relativePath);
  // The path within the episode can be shorter than the one given: "episodes/ep-001/index.html"
  // becomes "index.html" in ep-001.
  const { path: pathThere, ...place } = inEpisode;
  const isMarkdown = /\.md$/i.test(relativePath);
  if (isInside && (isMarkdown || structuredFileKind(relativePath))) {
    const open = isMarkdown ? openMarkdownDocument : openJsonDocument;
    const look = { displayName: baseNameOf(relativePath), navigate };
    if (await open({ ...look, ...place, relativePath: pathThere })) return true;
    // An agent may have written beside the episodes.
    return place.episodeId !== undefined && open({ ...look, ...inProject, relativePath });
  }
  if (isInside && baseNameOf(relativePath) === 'canvas.json') {
    openCanvas(place, navigate);
    return true;
  }
  // An outside file is asked for by the path as it was given, with no project beside it.
  if (!isInside) return reveal({ path });
  const file = (await isThere(inEpisode)) ? inEpisode : inProject;
  if (!/\.pptx$/i.test(relativePath)) return reveal(file);
  // Nothing is read back from showFile, so a missing deck must be caught here for the caller to
  // report it.
  if (!(await isThere(file))) return false;
  const deck = { path: file.path, episodeId: file.episodeId, name: baseNameOf(relativePath) };
  showFile(projectId, { ...deck, kind: 'document', content: '', savedContent: '' }, navigate);
  return true;
}

async function reveal(file: AskOf<'file:open'>): Promise<boolean> {
  const shown = await appBridge.file.open({ ...file, reveal: true }).catch(() => undefined);
  return shown?.success === true;
}

/**
 * A rejected call and an answer without success both count as absent, so callers need no catch.
 */
async function isThere(file: AskOf<'file:exists'>): Promise<boolean> {
  const found = await appBridge.file.exists(file).catch(() => undefined);
  return found?.success === true && found.data.exists;
}

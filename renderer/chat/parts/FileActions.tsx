import { useState } from 'react';
import { type NavigateFunction, useNavigate } from 'react-router';
import { toProjectRelativePath } from '../../../common/assets';
import { baseNameOf } from '../../../common/paths';
import { documentPlace, type ProjectRecord, placeAtWork } from '../../../common/project';
import { openJsonDocument, openMarkdownDocument, showFile } from '../../frame';
import { useTranslation } from '../../language';
import { openCanvas, structuredFileKind, useProjectStore } from '../../stores';
import { Button, useExpiry, useToastStore } from '../../widgets';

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
  const project = useProjectStore((state) => state.activeProject);
  const { copy, isCopied } = useCopy();
  const clean = withoutSizeNote(path);

  async function open(): Promise<void> {
    if (!project || !(await openResultFile(project, clean, navigate))) {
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
    copy: (text: string) =>
      navigator.clipboard.writeText(text).then(
        () => setCopies((before) => before + 1),
        () => {},
      ),
  };
}

/** "a.md (2048 bytes)" is the file "a.md". */
export function withoutSizeNote(path: string): string {
  return path.replace(/\s*\([^()]*bytes?\)\s*$/i, '').trim();
}

/** Documents open in their editors, the canvas on its page, any other file where it lies. */
export async function openResultFile(
  project: ProjectRecord,
  path: string,
  navigate: NavigateFunction,
): Promise<boolean> {
  const relativePath = toProjectRelativePath(project.id, path).replace(/^\.\//, '');
  const isInside = !/^(\/|[a-z]:)/i.test(relativePath);
  const { path: pathThere, ...place } = documentPlace(placeAtWork(project), relativePath);
  const isMarkdown = /\.md$/i.test(relativePath);
  if (isInside && (isMarkdown || structuredFileKind(relativePath))) {
    const open = isMarkdown ? openMarkdownDocument : openJsonDocument;
    const look = { displayName: baseNameOf(relativePath), navigate };
    if (await open({ ...look, ...place, relativePath: pathThere })) return true;
    // An agent may have written beside the episodes.
    return place.episodeId !== undefined && open({ ...look, projectId: project.id, relativePath });
  }
  if (isInside && baseNameOf(relativePath) === 'canvas.json') {
    openCanvas(place, navigate);
    return true;
  }
  const file = isInside ? { projectId: project.id, path: relativePath } : { path };
  if (isInside && /\.pptx$/i.test(relativePath)) {
    const found = await appBridge.file.exists(file).catch(() => undefined);
    if (!found?.success || !found.data.exists) return false;
    const deck = { path: relativePath, name: baseNameOf(relativePath), kind: 'document' };
    showFile(project.id, { ...deck, content: '', savedContent: '' }, navigate);
    return true;
  }
  const shown = await appBridge.file.open({ ...file, reveal: true }).catch(() => undefined);
  return shown?.success === true;
}

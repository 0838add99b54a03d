import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import type { SubtitleCue } from '../../../common/subtitles';
import { keptFieldsStorage } from '../../stores';

interface SubtitleDraft {
  subtitles: SubtitleCue[];
  /** Somebody has corrected them. */
  isUnsaved: boolean;
}

type Draft = SubtitleDraft & { path: string };

/** Of all films together: about a fifth of the local storage, in which others keep their things, too. */
const MOST_CUES = 10_000;

/** Subtitles that no file holds yet, by their film or sound, the newest last. They outlast their window. */
const useSubtitleDrafts = create<{ drafts: Draft[] }>()(
  persist((): { drafts: Draft[] } => ({ drafts: [] }), {
    name: 'tessaloom-subtitle-drafts',
    storage: keptFieldsStorage(),
  }),
);

export function readSubtitleDraft(path: string): SubtitleDraft | undefined {
  return useSubtitleDrafts.getState().drafts.find((draft) => draft.path === path);
}

/** Without subtitles there is none any more. */
export function keepSubtitleDraft(path: string, draft: SubtitleDraft | undefined): void {
  const known = useSubtitleDrafts.getState().drafts;
  const others = known.filter((other) => other.path !== path);
  if (!draft) {
    if (others.length < known.length) useSubtitleDrafts.setState({ drafts: others });
    return;
  }
  let cues = draft.subtitles.length;
  const fit = others.toReversed().filter(({ subtitles }) => {
    cues += subtitles.length;
    return cues <= MOST_CUES;
  });
  useSubtitleDrafts.setState({ drafts: [...fit.reverse(), { path, ...draft }] });
}

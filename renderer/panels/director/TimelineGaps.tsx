/*
 * Puts an add button into the free stretches of one timeline track. The gaps are worked out from
 * the track and the output length, those too narrow to hold a button are dropped, and the rest get
 * a menu built from the kinds the caller passes. A choice goes back through onFill with its gap
 * and kind; nothing is inserted here.
 */
import { Clapperboard, ClipboardPaste, Image, Plus, Type } from 'lucide-react';
import { type ReactNode, useMemo } from 'react';
import { type LtxDirectorTimeline, type TimelineGap, timelineGaps } from '../../../common/generation';
import { useTranslation } from '../../language';
import { Menu, type MenuEntry } from '../../widgets';
import { percent } from './SegmentCard';

/** A narrower gap has no room for its button. */
const MIN_GAP_SHARE = 0.04;

export type MediaKind = 'image' | 'video' | 'audio';

export const MAIN_GAP_KINDS = ['text', 'image', 'video'] as const;
export const AUDIO_GAP_KINDS = ['audio'] as const;
const GAP_ENTRIES: Record<'text' | MediaKind, { label: string; icon: ReactNode }> = {
  text: { label: 'gapTextSegment', icon: <Type size={16} /> },
  image: { label: 'gapImageSegment', icon: <Image size={16} /> },
  video: { label: 'gapVideoSegment', icon: <Clapperboard size={16} /> },
  audio: { label: 'gapAudioSegment', icon: <Plus size={16} /> },
};

interface TimelineGapsProps {
  track: LtxDirectorTimeline['segments' | 'audioSegments'];
  /** What can be put there. */
  kinds: readonly ('text' | MediaKind)[];
  visibleFrames: number;
  /**
   * Bounds the gaps, while visibleFrames gives the scale for their widths and positions.
   */
  outputFrames: number;
  onOpen(): void;
  onFill(gap: TimelineGap, kind: 'text' | MediaKind): void;
}

/** Where something can be put between others, up to the end of the film. */
export function TimelineGaps(props: TimelineGapsProps) {
  const { track, kinds, visibleFrames, outputFrames, onOpen, onFill } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.ltxDirector.${key}`);
  // Compares the track by identity: a track changed in place would keep its old gaps.
  const gaps = useMemo(() => timelineGaps(track, outputFrames), [track, outputFrames]);
  // With 500 visible frames a gap needs 20 frames to get a button; one of 19 is left out.
  return gaps
    .filter(({ frameStart, frameEnd }) => frameEnd - frameStart >= MIN_GAP_SHARE * visibleFrames)
    .map((gap) => {
      const entries: MenuEntry[] = kinds.map((kind) => ({
        label: text(GAP_ENTRIES[kind].label),
        icon: GAP_ENTRIES[kind].icon,
        onSelect: () => onFill(gap, kind),
      }));
      // Compared by identity: an equal array in place of the constant would not get this entry.
      if (kinds === MAIN_GAP_KINDS) {
        entries.push({
          label: text('pasteSegment'),
          icon: <ClipboardPaste size={16} />,
          hint: text('pasteSegmentDisabled'),
          disabled: true,
          onSelect: () => undefined,
        });
      }
      // The button's place is the middle of the gap: frames 96 to 200 give 148.
      return (
        <Menu
          key={gap.frameStart}
          entries={entries}
          onOpenChange={onOpen}
          trigger={
            <button
              type="button"
              className="director-timeline__gap"
              aria-label={text('addInGap')}
              title={text('addInGap')}
              style={{ left: percent((gap.frameStart + gap.frameEnd) / 2, visibleFrames) }}
            >
              <Plus size={16} />
            </button>
          }
        />
      );
    });
}

import { Pause, Play } from 'lucide-react';
import {
  type HTMLAttributes,
  type KeyboardEvent,
  memo,
  useCallback,
  useEffect,
  useRef,
  useState,
} from 'react';
import { formatCueTime, type SubtitleCue } from '../../../common/subtitles';
import { useTranslation } from '../../language';
import { Input, RowsInSight } from '../../widgets';
import { useAsrToolStore } from './useAsrToolStore';
import type { CuePlayer } from './useCuePlayer';

const ROW_HEIGHT = 35;
const rowId = (cueId: string) => `cue-${cueId}`;

/** The cues in the order in which they were heard. Up and down choose one, Enter opens its text. */
export function SubtitleList({ player }: { player: CuePlayer }) {
  const { t } = useTranslation();
  const subtitles = useAsrToolStore((tool) => tool.subtitles);
  const selectedId = useAsrToolStore((tool) => tool.selectedId);
  const [editedId, setEditedId] = useState<string>();
  const list = useRef<HTMLDivElement>(null);
  const selected = subtitles.findIndex(({ id }) => id === selectedId);

  const [jumpTo, setJumpTo] = useState<string>();
  const bringIntoSight = useCallback((id: string | undefined) => {
    if (!id) return;
    const row = list.current?.querySelector(`[data-id="${id}"]`);
    row?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
    // Too far away to be drawn, and to slide there.
    setJumpTo(row ? undefined : id);
  }, []);
  useEffect(() => bringIntoSight(selectedId), [selectedId, bringIntoSight]);
  // It follows what is heard, but never takes a text away under the hands.
  const heardId = editedId ? undefined : player.heardId;
  useEffect(() => bringIntoSight(heardId), [heardId, bringIntoSight]);

  const latest = useRef(player);
  latest.current = player;
  const togglePlay = useCallback((id: string) => latest.current.toggleCue(id), []);
  const closeEditor = useCallback((id: string, byKey: boolean) => {
    setEditedId((edited) => (edited === id ? undefined : edited));
    if (byKey) list.current?.focus({ preventScroll: true });
  }, []);

  function press(event: KeyboardEvent) {
    if (event.target !== event.currentTarget) return;
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (step !== undefined) {
      const next = subtitles[Math.min(subtitles.length - 1, Math.max(0, selected + step))];
      useAsrToolStore.getState().selectSubtitle(next?.id);
    } else if (event.key === 'Enter' && selectedId) setEditedId(selectedId);
    else return;
    event.preventDefault();
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: see `Cell`
    <div
      ref={list}
      className="cue-list"
      role="grid"
      aria-label={t('subtitles.title')}
      aria-activedescendant={selectedId && rowId(selectedId)}
      tabIndex={0}
      onKeyDown={press}
      onFocus={({ target }) => {
        // A row may be scrolled away, and the keys with it.
        if (target.getAttribute('role') === 'row') list.current?.focus({ preventScroll: true });
      }}
    >
      <RowsInSight
        rows={subtitles}
        keyOf={({ id }) => id}
        height={ROW_HEIGHT}
        active={subtitles.findIndex(({ id }) => id === jumpTo)}
      >
        {(cue) => (
          <CueRow
            cue={cue}
            isSelected={cue.id === selectedId}
            isPlaying={cue.id === player.playingId}
            isHeard={cue.id === player.heardId}
            isEdited={cue.id === editedId}
            onEdit={setEditedId}
            onEditorClosed={closeEditor}
            onPlay={togglePlay}
          />
        )}
      </RowsInSight>
    </div>
  );
}

interface CueRowProps {
  cue: SubtitleCue;
  isSelected: boolean;
  isPlaying: boolean;
  isHeard: boolean;
  isEdited: boolean;
  onEdit: (id: string) => void;
  onEditorClosed: (id: string, byKey: boolean) => void;
  onPlay: (id: string) => void;
}

const CueRow = memo(function CueRow(props: CueRowProps) {
  const { cue, isSelected, isPlaying, isHeard, isEdited, onEdit, onEditorClosed, onPlay } = props;
  const { t } = useTranslation();
  const { id, index, start, end, text } = cue;
  const playLabel = t(isPlaying ? 'subtitles.pause' : 'subtitles.playCue');
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the list takes the keys
    // biome-ignore lint/a11y/useSemanticElements: see `Cell`
    <div
      className="cue"
      id={rowId(id)}
      data-id={id}
      role="row"
      tabIndex={-1}
      aria-selected={isSelected}
      data-heard={isHeard || undefined}
      onClick={() => useAsrToolStore.getState().selectSubtitle(id)}
    >
      <Cell>{index}</Cell>
      <Cell>
        <time>
          {formatCueTime(start)} → {formatCueTime(end)}
        </time>
      </Cell>
      <Cell>
        <button
          type="button"
          title={playLabel}
          aria-label={playLabel}
          onClick={(event) => {
            event.stopPropagation();
            onPlay(id);
          }}
        >
          {isPlaying ? <Pause size={14} /> : <Play size={14} />}
        </button>
      </Cell>
      {isEdited ? (
        <Cell>
          <CueEditor id={id} text={text} onClosed={onEditorClosed} />
        </Cell>
      ) : (
        <Cell className="cue__text" onDoubleClick={() => onEdit(id)}>
          {text}
        </Cell>
      )}
    </div>
  );
});

/** The list has the focus, whichever row is chosen. */
function Cell(props: HTMLAttributes<HTMLDivElement>) {
  // biome-ignore lint/a11y/useSemanticElements: a list of which only a part is drawn makes no table
  // biome-ignore lint/a11y/useFocusableInteractive: see above
  return <div role="gridcell" {...props} />;
}

interface CueEditorProps {
  id: string;
  text: string;
  onClosed: (id: string, byKey: boolean) => void;
}

/** Keeps what was typed however it is left, also when its row is scrolled away; only Escape drops it. */
function CueEditor({ id, text, onClosed }: CueEditorProps) {
  const given = useRef(text);
  const typed = useRef(text);
  useEffect(() => {
    const { audioPath } = useAsrToolStore.getState();
    return () => {
      const tool = useAsrToolStore.getState();
      // Another film has a cue of this name, too.
      if (tool.audioPath === audioPath) tool.updateSubtitle(id, typed.current.trim() || given.current);
      onClosed(id, false);
    };
  }, [id, onClosed]);
  return (
    <Input
      autoFocus
      defaultValue={text}
      onFocus={({ currentTarget }) => currentTarget.select()}
      onChange={({ target }) => {
        typed.current = target.value;
        useAsrToolStore.getState().keepTyped(id, target.value.trim() || text);
      }}
      onClick={(event) => event.stopPropagation()}
      onBlur={() => onClosed(id, false)}
      onKeyDown={({ key, nativeEvent }) => {
        // Both also end a Chinese word that is being composed.
        if (nativeEvent.isComposing || (key !== 'Enter' && key !== 'Escape')) return;
        if (key === 'Escape') typed.current = text;
        onClosed(id, true);
      }}
    />
  );
}

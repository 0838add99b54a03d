/*
 * Draws a storyboard as a table in a canvas node, with base and custom columns across and a row
 * for each shot, which carries its own handle for links. The column widths give both the node's
 * least width and a grid template, handed down as a CSS variable so that header and rows can share
 * it. Edits go through panel helpers or the canvas store. Two hooks at the end keep the stored
 * node width and the widget's handle positions in step with the table.
 */
import { Position, useUpdateNodeInternals } from '@xyflow/react';
import { Plus, Trash2, X } from 'lucide-react';
import { type CSSProperties, useEffect, useRef, useState } from 'react';
import {
  type CanvasNodeData,
  STORYBOARD_BASE_COLUMNS,
  type StoryboardColumn,
  storyboardGridTemplate,
  storyboardNodeMinWidth,
} from '../../../common/canvas';
import { type StoryboardShot, shotFieldText } from '../../../common/storyboard';
import { useTranslation } from '../../language';
import { addShot, deleteShot, NodeSign, removeColumn } from '../../panels';
import { useCanvasStore } from '../../stores';
import { Button, Input } from '../../widgets';
import { canvasNode } from '../parts/canvasNode';
import { NodeFrame } from '../parts/NodeFrame';
import { NodeHandle } from '../parts/NodeHandle';
import { StoryboardColumnHeader } from '../storyboard/StoryboardColumnHeader';
import { useColumnWidths } from '../storyboard/useColumnWidths';

/**
 * Keys of translations, not texts: they go through t at each drawing, so the headings follow the
 * language.
 */
const HEADER_KEYS: Record<(typeof STORYBOARD_BASE_COLUMNS)[number]['key'], string> = {
  shotNumber: 'canvas.storyboard.colShot',
  scene: 'canvas.storyboard.colScene',
  shotType: 'canvas.storyboard.colShotType',
  cameraMovement: 'canvas.storyboard.colCameraMovement',
  description: 'canvas.storyboard.colDescription',
  dialogue: 'canvas.storyboard.colDialogue',
  duration: 'canvas.storyboard.colDuration',
};

/** The shots of a storyboard as a table. What is made for a shot hangs on its row. */
export const StoryboardNode = canvasNode<'storyboard'>(({ id, data, selected }) => {
  const { t } = useTranslation();
  // Without shots the header row is left out too, and with it the button that opens the column
  // form; a shot has to come first.
  const { shots, customColumns } = data;
  const [isNaming, setNaming] = useState(false);
  const { widths, dragged, startDrag } = useColumnWidths(id, data);
  // Taken from the same widths as the grid template below. With widths from another source, the
  // columns could outgrow the node.
  const width = storyboardNodeMinWidth(customColumns, widths);
  useTableWidth(id, width);
  useRowPlaces(id, data);

  return (
    <NodeFrame
      kind="storyboard"
      className="storyboard-node"
      selected={selected}
      least={{ width, height: 200 }}
      sourceSide={Position.Bottom}
      style={{ '--columns': storyboardGridTemplate(customColumns, widths) } as CSSProperties}
    >
      <header className="storyboard-node__title">
        <NodeSign kind="storyboard" size={21} />
        <span className="tl-one-line">{data.label.trim() || t('canvas.storyboard.defaultTitle')}</span>
      </header>
      {isNaming && <ColumnForm nodeId={id} columns={customColumns} onDone={() => setNaming(false)} />}
      {shots.length > 0 ? (
        <>
          <div className="storyboard-node__row storyboard-node__row--head">
            {STORYBOARD_BASE_COLUMNS.map(({ key }) => (
              <StoryboardColumnHeader key={key} column={key} isActive={dragged === key} onPress={startDrag}>
                <span className="tl-one-line" title={t(HEADER_KEYS[key])}>
                  {t(HEADER_KEYS[key])}
                </span>
              </StoryboardColumnHeader>
            ))}
            {customColumns.map(({ key, label }) => (
              <StoryboardColumnHeader key={key} column={key} isActive={dragged === key} onPress={startDrag}>
                <span className="tl-one-line">{label}</span>
                <button
                  type="button"
                  className="nodrag nopan"
                  title={t('common.remove')}
                  aria-label={`${t('common.remove')} ${label}`}
                  onClick={() => removeColumn(id, key)}
                >
                  <X size={14} />
                </button>
              </StoryboardColumnHeader>
            ))}
            <button
              type="button"
              className="storyboard-node__button nodrag nopan"
              title={t('canvas.storyboard.addColumn')}
              aria-label={t('canvas.storyboard.addColumn')}
              onClick={() => setNaming(true)}
            >
              <Plus size={18} />
            </button>
          </div>
          {shots.map((shot) => (
            <ShotRow key={shot.id} nodeId={id} shot={shot} columns={customColumns} />
          ))}
        </>
      ) : (
        <p className="storyboard-node__none">{t('canvas.storyboard.noShots')}</p>
      )}
      <footer className="storyboard-node__foot">
        <button type="button" className="nodrag nopan" onClick={() => addShot(id)}>
          + {t('canvas.storyboard.addShot')}
        </button>
      </footer>
    </NodeFrame>
  );
});

interface ShotRowProps {
  nodeId: string;
  shot: StoryboardShot;
  /**
   * Their keys look up the shot's customFields. The header goes through the same list in the same
   * order, so each cell stands under its heading.
   */
  columns: readonly StoryboardColumn[];
}

/** A click goes on to the node, whose panel then shows this shot. */
function ShotRow({ nodeId, shot, columns }: ShotRowProps) {
  const { t } = useTranslation();
  // A duration of 5 gives "5s"; 0 gives an empty text, which the cell draws as a dash. A negative
  // one is a dash as well, but its figure stays in the title.
  const seconds = shot.duration ? `${shot.duration}s` : '';
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the panel has a list of the shots for keyboards
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above
    <div className="storyboard-node__row" onClick={() => useCanvasStore.getState().selectShot(shot.id)}>
      <b title={String(shot.shotNumber)}>{shot.shotNumber}</b>
      <Cell text={shot.scene} />
      <Cell text={shot.shotType} />
      <Cell text={shot.cameraMovement} />
      <Cell text={shot.description} className="storyboard-node__description" />
      <Cell text={shot.dialogue} className="storyboard-node__dialogue" />
      <Cell text={shot.duration > 0 ? seconds : ''} title={seconds} className="tl-figures" />
      {columns.map(({ key }) => (
        <Cell key={key} text={shotFieldText(shot.customFields[key])} />
      ))}
      <button
        type="button"
        className="storyboard-node__button nodrag nopan"
        title={t('common.delete')}
        aria-label={`${t('common.delete')} ${shot.shotNumber}`}
        onClick={(event) => {
          // Otherwise the click would reach the row, which would select the very shot that is
          // being deleted.
          event.stopPropagation();
          deleteShot(nodeId, shot.id);
        }}
      >
        <Trash2 size={18} />
      </button>
      <NodeHandle type="source" position={Position.Right} id={`shot-${shot.id}`} />
    </div>
  );
}

/**
 * The title falls back to the bare text, not to the dash, so an empty cell has nothing to show
 * under the pointer. The duration passes its own.
 */
function Cell({ text, title = text, className }: { text: string; title?: string; className?: string }) {
  return (
    <span className={className} title={title}>
      {text || '—'}
    </span>
  );
}

function ColumnForm({
  nodeId,
  columns,
  onDone,
}: {
  nodeId: string;
  /**
   * Has to be the whole current list: add writes customColumns anew from it, and a column missing
   * here would be lost.
   */
  columns: readonly StoryboardColumn[];
  onDone: () => void;
}) {
  const { t } = useTranslation();
  const [name, setName] = useState('');
  function add() {
    const label = name.trim();
    // A blank name adds no column, yet the form closes all the same.
    if (label) {
      // The key is made from the time, not from the label, so two columns may bear the same name
      // and still keep separate values and widths. A time of 1000 would give "col-rs".
      const column = { key: `col-${Date.now().toString(36)}`, label };
      useCanvasStore.getState().patchNodeData(nodeId, { customColumns: [...columns, column] });
    }
    onDone();
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keeps keys and clicks from the node
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above
    <div className="storyboard-node__form nodrag nopan" onClick={(event) => event.stopPropagation()}>
      <Input
        autoFocus
        value={name}
        placeholder={t('canvas.storyboard.colNamePlaceholder')}
        aria-label={t('canvas.storyboard.colNamePlaceholder')}
        onChange={({ target }) => setName(target.value)}
        onKeyDown={(event) => {
          event.stopPropagation();
          // Enter that only confirms a word of an input method must not add a half-typed column.
          if (event.nativeEvent.isComposing) return;
          if (event.key === 'Enter') add();
          if (event.key === 'Escape') onDone();
        }}
      />
      <Button size="large" tone="primary" onClick={add}>
        {t('common.add')}
      </Button>
      <Button size="large" onClick={onDone}>
        {t('common.cancel')}
      </Button>
    </div>
  );
}

/** The node is as wide as its columns; one that was drawn wider stays so until they change. */
function useTableWidth(nodeId: string, width: number) {
  // True only for the first run after mounting. Later runs mean that the width has changed, and
  // then the table's width wins: a node drawn 1100 wide over a table of 900 stays so at first, but
  // goes to 1000 when a new column makes the table that wide.
  const isFirst = useRef(true);
  useEffect(() => {
    // Read at the moment of the run, without subscribing: dragging the node wider does not start
    // the effect, which would set it back at once.
    const { nodes, patchNodeStyle } = useCanvasStore.getState();
    const drawn = nodes.find(({ id }) => id === nodeId)?.style?.width;
    // It is drawn anew whenever it comes back into sight.
    const isWider = isFirst.current && typeof drawn === 'number' && drawn > width;
    // Has to follow the comparison above, which still needs the old value.
    isFirst.current = false;
    // Also reached when no width is stored yet, or one that is not a number.
    if (!isWider) patchNodeStyle(nodeId, { width });
  }, [nodeId, width]);
}

/**
 * The graph widget only sees the outside of the node: it looks at the rows anew when the node comes into sight, when
 * texts wrap otherwise and when shots go.
 */
function useRowPlaces(nodeId: string, { shots, customColumns, columnWidths }: CanvasNodeData['storyboard']) {
  // Each row holds a handle, so links would go on ending at the old places when rows move. As an
  // effect it runs after the new rows are in the page, and can measure them there.
  const update = useUpdateNodeInternals();
  // biome-ignore lint/correctness/useExhaustiveDependencies: what moves the rows
  useEffect(() => update(nodeId), [nodeId, shots, customColumns, columnWidths, update]);
}

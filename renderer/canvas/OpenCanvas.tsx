/*
 * Puts together the graph, its menu, the tools and the notices of one canvas, all under one
 * ReactFlowProvider, which the hooks of the graph widget need. A wish to delete, from the menu or
 * from the graph, lands in `leaving`; the dialog then asks, and only its confirmation reaches the
 * store. Closing the dialog sets `leaving` back to undefined.
 */
import { ReactFlowProvider } from '@xyflow/react';
import { type ReactNode, useRef, useState } from 'react';
import { deleteNodes } from '../../common/canvas';
import { findCanvasWebMedia } from '../../common/webMedia';
import { useTranslation } from '../language';
import { useCanvasStore } from '../stores';
import { DeleteDialog, Notice, WebMediaScope } from '../widgets';
import { CanvasDock } from './CanvasDock';
import { CanvasGraph } from './CanvasGraph';
import { CanvasToolbar } from './CanvasToolbar';
import { CanvasZoom } from './CanvasZoom';
import { DistanceView } from './DistanceView';
import { EmptyCanvas } from './EmptyCanvas';
import { CanvasMenu } from './menus/CanvasMenu';
import { WithNodeNews } from './parts/nodeNews';
import { useNoCaret } from './useNoCaret';
import { useReveal } from './useReveal';

/**
 * Reads the nodes when it is called, not when the canvas is drawn. Standing outside the component,
 * it stays the same function from one drawing to the next, and the canvas need not subscribe to
 * its nodes for it.
 */
const findInNodes = () => findCanvasWebMedia(useCanvasStore.getState().nodes.map(({ data }) => data));

/** A canvas that has been read, with its tools. `place` tells it from others. */
export function OpenCanvas({ place }: { place: string }) {
  const { t } = useTranslation();
  /** The nodes that the user has been asked about. */
  const [leaving, setLeaving] = useState<readonly string[]>();
  // A boolean, so moving or editing nodes does not redraw the whole canvas through this selector.
  const isEmpty = useCanvasStore((canvas) => canvas.nodes.length === 0);
  const saveError = useCanvasStore((canvas) => canvas.saveError);

  return (
    <ReactFlowProvider>
      <WebMediaScope find={findInNodes}>
        <CanvasRoot>
          <CanvasMenu onDelete={setLeaving}>
            <CanvasGraph place={place} onDelete={setLeaving} />
          </CanvasMenu>
          {isEmpty && <EmptyCanvas />}
          {saveError && (
            <div className="canvas-unsaved">
              <Notice tone="danger">
                <span>
                  {t('canvas.notSaved')}
                  <br />
                  {saveError}
                </span>
              </Notice>
            </div>
          )}
          <CanvasZoom />
          <CanvasToolbar />
        </CanvasRoot>
      </WebMediaScope>
      {leaving && <DeleteNodesDialog nodeIds={leaving} onClose={() => setLeaving(undefined)} />}
    </ReactFlowProvider>
  );
}

/** Names how many go: those in a chosen group go with it. */
function DeleteNodesDialog({ nodeIds, onClose }: { nodeIds: readonly string[]; onClose: () => void }) {
  const { t } = useTranslation();
  // Works the deletion out on the present canvas just to count it; the result is dropped, and the
  // store's own deleteNodes does the work on confirmation. As a selector it keeps the number right
  // if the canvas changes while the dialog is open.
  const count = useCanvasStore((canvas) => deleteNodes(canvas, nodeIds).deleted.length);
  return (
    <DeleteDialog
      title={t('canvas.context.delete')}
      isUndoable
      onClose={onClose}
      onDelete={() => useCanvasStore.getState().deleteNodes(nodeIds)}
    >
      {t('canvas.deleteNodesConfirm', { count })}
    </DeleteDialog>
  );
}

/**
 * A component of its own because its hooks and DistanceView must run below the provider that
 * OpenCanvas draws. The dock stands beside the graph's element, not in it, but still learns the
 * distance.
 */
function CanvasRoot({ children }: { children: ReactNode }) {
  const graph = useRef<HTMLDivElement>(null);
  useReveal(graph);
  useNoCaret();
  return (
    <DistanceView>
      <WithNodeNews>
        <div ref={graph} className="canvas-graph">
          {children}
        </div>
      </WithNodeNews>
      <CanvasDock />
    </DistanceView>
  );
}

import { create } from 'zustand';
import type { CanvasNode } from '../../../common/canvas';
import { createAddVerbs } from './addVerbs';
import { type CanvasStore, INITIAL_FACTS, type StoreAccess } from './canvasFacts';
import { createEdit, createEditVerbs } from './editVerbs';
import { createFileVerbs } from './fileVerbs';
import { followChoice } from './followChoice';
import { createGenerateVerbs } from './generateVerbs';
import { InputSync } from './InputSync';
import { createPromptVerbs } from './promptVerbs';
import { createSelectionVerbs } from './selectionVerbs';

/** The one open canvas of the window. */
export const useCanvasStore = create<CanvasStore>()((set, get, store) => {
  const access: StoreAccess = { get, set: followChoice(set) };
  const inputs = new InputSync(access);
  const edit = createEdit(access, inputs);
  const generation = createGenerateVerbs(access);
  const prompts = createPromptVerbs(access);
  const { saveSoon, freeLostNodes, ...fileVerbs } = createFileVerbs(access, inputs, {
    isOrdering: generation.isOrdering,
    endPromptWork: prompts.endPromptWork,
  });
  store.subscribe(({ changeVersion }, before) => {
    if (changeVersion !== before.changeVersion) saveSoon();
  });
  return {
    ...INITIAL_FACTS,
    ...fileVerbs,
    ...createEditVerbs(access, edit, inputs, { freeLostNodes, saveCanvas: fileVerbs.saveCanvas }),
    ...createAddVerbs(access, edit),
    ...createSelectionVerbs(access, edit),
    ...generation.verbs,
    ...prompts.verbs,
  };
});

const places = new Map<string, number>();

/** Many ask for each step of a drag, which makes a new list; but nodes keep their places in it. */
export function findCanvasNode(nodes: readonly CanvasNode[], nodeId: string | null): CanvasNode | undefined {
  if (nodeId === null) return undefined;
  const known = nodes[places.get(nodeId) ?? 0];
  if (known?.id === nodeId) return known;
  const place = nodes.findIndex(({ id }) => id === nodeId);
  places.set(nodeId, place);
  return nodes[place];
}

/** A node of the open canvas; the component is drawn anew only when that node changes. */
export function useCanvasNode(nodeId: string | null): CanvasNode | undefined {
  return useCanvasStore(({ nodes }) => findCanvasNode(nodes, nodeId));
}

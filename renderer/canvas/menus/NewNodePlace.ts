import type { Point } from '../../../common/canvas';

/** Where a new node goes: under a node or at a place of the empty canvas, maybe into a group. */
export interface NewNodePlace {
  parentId?: string;
  groupId?: string;
  position?: Point;
}

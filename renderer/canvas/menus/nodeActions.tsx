/*
 * Holds the fixed tables from which the canvas menus are built: what can be added, which layouts
 * there are, and the icons of the other entries. The tables carry translation keys instead of
 * texts, and CanvasMenu translates them when it builds its entries. The order of the arrays is the
 * order on screen, so moving a row moves its entry.
 */
import {
  AlignHorizontalSpaceAround,
  AlignVerticalSpaceAround,
  Group,
  Images,
  LayoutGrid,
  Link2,
  type LucideIcon,
  Network,
  Shrink,
  Trash2,
  Ungroup,
  Unlink2,
} from 'lucide-react';
import type { CanvasNodeType } from '../../../common/canvas';
import type { CanvasLayout } from '../../../common/canvas/layout';

/** The nodes that can be added, in the order and under the headings of the menu. */
export const ADD_SECTIONS: readonly {
  /**
   * Becomes the heading above the section, and every section after the first also gets a separator
   * before it.
   */
  headingKey: string;
  /**
   * 'assets' is not a kind of node but stands for the picker of existing media. The titleKey gives
   * the label stored in a new node; it has no effect for canvasScene and assets, whose entries
   * open a dialog. Kinds missing from this table, such as image and nodeGroup, cannot be added
   * through these entries, and the type does not report a kind left out.
   */
  entries: readonly { kind: CanvasNodeType | 'assets'; labelKey: string; titleKey?: string }[];
}[] = [
  {
    headingKey: 'canvas.contextGroup.basic',
    entries: [
      { kind: 'canvasScene', labelKey: 'canvas.context.addChild' },
      { kind: 'assets', labelKey: 'canvas.context.addAsset' },
      {
        kind: 'storyboard',
        labelKey: 'canvas.context.addStoryboard',
        titleKey: 'canvas.storyboard.title',
      },
    ],
  },
  {
    headingKey: 'canvas.contextGroup.advanced',
    entries: [
      { kind: 'aiImage', labelKey: 'canvas.context.addAiImage', titleKey: 'canvas.aiImage.title' },
      { kind: 'aiText', labelKey: 'canvas.context.addAiText', titleKey: 'canvas.aiText.title' },
      { kind: 'aiAudio', labelKey: 'canvas.context.addAiAudio', titleKey: 'canvas.aiAudio.title' },
      { kind: 'aiSfx', labelKey: 'canvas.context.addAiSfx', titleKey: 'canvas.aiSfx.title' },
      { kind: 'aiVideo', labelKey: 'canvas.context.addAiVideo', titleKey: 'canvas.aiVideo.title' },
    ],
  },
  {
    headingKey: 'canvas.contextGroup.extended',
    entries: [
      { kind: 'aiMusic', labelKey: 'canvas.context.addAiMusic', titleKey: 'canvas.aiMusic.title' },
      { kind: 'aiVideoUpscale', labelKey: 'canvas.context.addAiVideoUpscale' },
      { kind: 'imageReversePrompt', labelKey: 'canvas.context.addImageReversePrompt' },
      {
        kind: 'digitalHuman',
        labelKey: 'canvas.context.addDigitalHuman',
        titleKey: 'canvas.digitalHuman.title',
      },
      {
        kind: 'aiVoiceClone',
        labelKey: 'canvas.context.addAiVoiceClone',
        titleKey: 'canvas.aiVoiceClone.title',
      },
      {
        kind: 'aiMultiDialogue',
        labelKey: 'canvas.context.addAiMultiDialogue',
        titleKey: 'canvas.aiMultiDialogue.title',
      },
      {
        kind: 'ltxDirector',
        labelKey: 'canvas.context.addLtxDirector',
        titleKey: 'canvas.ltxDirector.title',
      },
      {
        kind: 'quorvelStudio',
        labelKey: 'canvas.context.addQuorvelStudio',
        titleKey: 'canvas.quorvelStudio.title',
      },
    ],
  },
];

/**
 * Here Icon is a component, which CanvasMenu renders at size 16, while MENU_SIGNS holds finished
 * elements. The layout value is handed to layOutNodes as it stands.
 */
export const LAYOUT_ENTRIES: readonly { layout: CanvasLayout; labelKey: string; Icon: LucideIcon }[] = [
  { layout: 'grid', labelKey: 'canvas.multiSelect.gridLayout', Icon: LayoutGrid },
  { layout: 'row', labelKey: 'canvas.multiSelect.rowLayout', Icon: AlignHorizontalSpaceAround },
  { layout: 'column', labelKey: 'canvas.multiSelect.columnLayout', Icon: AlignVerticalSpaceAround },
  { layout: 'tree', labelKey: 'canvas.multiSelect.treeLayout', Icon: Network },
  { layout: 'compact', labelKey: 'canvas.multiSelect.compactLayout', Icon: Shrink },
];

/**
 * These elements are made once when the module loads and are shared by every menu that shows them,
 * which React allows because elements are immutable.
 */
export const MENU_SIGNS = {
  assets: <Images size={16} className="node-sign tl-sense--seen" />,
  delete: <Trash2 size={16} />,
  group: <Group size={16} />,
  ungroup: <Ungroup size={16} />,
  link: <Link2 size={16} />,
  unlink: <Unlink2 size={16} />,
};

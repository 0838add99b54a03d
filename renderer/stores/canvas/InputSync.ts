import { type Canvas, type CanvasNode, type MediaToMeasure, syncNodeInputs } from '../../../common/canvas';
import { messageOf } from '../../../common/errors';
import { t } from '../../language';
import type { StoreAccess } from './canvasFacts';
import { measureMedia } from './measureMedia';

/** The fields that say where a node's inputs come from, or that others take theirs from. */
const INPUT_FIELDS = [
  'imageSource',
  'audioSource',
  'sourceImageUrl',
  'sourceAudioPath',
  'sourceVideoUrl',
  'imageUrl',
  'audioUrl',
  'videoUrl',
  'resultImageUrl',
  'resultAudioPath',
  'resultVideoUrl',
];

export const concernsInputs = (patch: Record<string, unknown>) =>
  INPUT_FIELDS.some((field) => field in patch);

/**
 * Keeps in the nodes what their links bring them. That is no edit: it follows from the canvas, and is written along
 * with the next one.
 */
export class InputSync {
  private lengths = new Map<string, number | string>();
  private readonly measuring = new Set<string>();

  constructor(private readonly store: StoreAccess) {}

  /** A canvas as it is shown. Where base and file are compared like that, an input is nobody's change. */
  fill({ nodes, edges }: Canvas): Canvas {
    return { nodes: this.run(nodes, edges).nodes, edges };
  }

  /** Call it when links, nodes or what they offer have changed. */
  update(): void {
    const { nodes, edges } = this.store.get();
    const { nodes: synced, toMeasure } = this.run(nodes, edges);
    if (synced !== nodes) this.store.set({ nodes: synced });
    for (const media of toMeasure) if (!this.measuring.has(media.url)) void this.measure(media);
  }

  /** A file may have been replaced under its name. */
  forgetLengths(): void {
    this.lengths = new Map();
  }

  private run(nodes: CanvasNode[], edges: Canvas['edges']) {
    return syncNodeInputs({ nodes, edges }, { lengths: this.lengths, translate: t });
  }

  private async measure(media: MediaToMeasure): Promise<void> {
    this.measuring.add(media.url);
    const { lengths } = this;
    lengths.set(media.url, await measureMedia(media).catch(messageOf));
    this.measuring.delete(media.url);
    this.update();
  }
}

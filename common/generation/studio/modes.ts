import { QUORVEL_STUDIO_MODEL_ID } from '../../settings/models';

interface StudioMode {
  /** The label by which the remote workflow knows the task. */
  label: string;
  /** Media without which the mode cannot work: a source and a reference must be videos. */
  needs: { source?: true; images?: true; referenceVideo?: true };
  /** What a model is shown that rewrites the prompt. */
  enhanceShows: { sourceFrames?: true; images?: true };
}

const MODES = {
  t2v: { label: 't2v — 文生视频', needs: {}, enhanceShows: {} },
  v2v: { label: 'v2v — 视频转视频', needs: { source: true }, enhanceShows: { sourceFrames: true } },
  mv2v: {
    label: 'mv2v — 全参数精细化改视频',
    needs: { source: true },
    enhanceShows: { sourceFrames: true },
  },
  i2v: { label: 'i2v — 图生视频', needs: { images: true }, enhanceShows: { images: true } },
  r2v: { label: 'r2v — 参考主体生视频', needs: { images: true }, enhanceShows: { images: true } },
  rv2v: {
    label: 'rv2v — 参考素材改视频',
    needs: { source: true, images: true },
    enhanceShows: { sourceFrames: true, images: true },
  },
  ads2v: {
    label: 'ads2v — 广告植入视频',
    needs: { source: true, referenceVideo: true },
    enhanceShows: { sourceFrames: true },
  },
} satisfies Record<string, StudioMode>;

export type QuorvelStudioMode = keyof typeof MODES;

/** What each mode needs and sends, in the order in which they are offered. */
export const QUORVEL_MODES: Readonly<Record<QuorvelStudioMode, StudioMode>> = MODES;
export const QUORVEL_STUDIO_MODES = Object.keys(MODES) as [QuorvelStudioMode, ...QuorvelStudioMode[]];

/** What the dock asks for: one picture is required, the other slots are offered. */
export function quorvelModeRequirements(mode: QuorvelStudioMode) {
  const { source = false, images = false, referenceVideo = false } = QUORVEL_MODES[mode].needs;
  return {
    showSource: source,
    sourceFilter: source ? ('video' as const) : undefined,
    showReferenceVideo: referenceVideo,
    requiredImageCount: images ? 1 : 0,
    optionalImageIndices: images ? [1, 2, 3, 4, 5, 6, 7] : [],
  };
}

/** Whether the gateway offers the studio's model. */
export function hasQuorvelStudioModel(models: readonly { id: string; type?: string }[] | null = []): boolean {
  return Boolean(models?.some(({ id, type }) => id === QUORVEL_STUDIO_MODEL_ID && type === 'video'));
}

// Helper of tests.
import type { VudeziBrief } from './VudeziBrief';

/** The brief of a film of one beat that lasts ten seconds, with the given parts in place of its own. */
export function makeBrief(parts: Partial<VudeziBrief> = {}): VudeziBrief {
  return {
    version: '1',
    source: { fileName: 'a.mp4', durationSec: 10, aspectRatio: '9:16', resolution: '1080x1920' },
    summary: 'S',
    structure: { type: 'reversal', formula: 'F', phases: [] },
    beats: [{ index: 1, startSec: 0, endSec: 10, durationRatio: 1, narrativeRole: 'hook', shotHints: [] }],
    hook: { type: 'question', first3s: { visual: '', subtitle: '', retentionReason: '' } },
    subtitleStrategy: { style: 'bold', patterns: [] },
    editingRhythm: { overall: 'fast' },
    viralMechanisms: [],
    imitation: { keep: [], avoid: ['name'] },
    optimizations: [],
    constraints: { targetDurationSec: 10, aspectRatio: '9:16' },
    ...parts,
  };
}

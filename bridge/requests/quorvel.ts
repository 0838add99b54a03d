import type { QuorvelStudioMode } from '../../common/generation/studio/modes';

export interface QuorvelRequests {
  /** Has a model rewrite the prompt of a studio node. A second request with the same id ends the first. */
  'quorvel.enhancePrompt': {
    ask: {
      /** A random UUID, by which the window can end the request. */
      clientRequestId: string;
      /** That of the node: only its media are shown to the model. */
      projectId?: string;
      mode: QuorvelStudioMode;
      prompt: string;
      /** In place of the models of the settings. */
      enhanceModel?: string;
      sourceAssetUrl?: string | null;
      /** One entry a slot. */
      imageAssetUrls: (string | null)[];
      /** The language of the screens, as "zh" or "en". */
      outputLanguage?: string;
    };
    answer:
      | { ok: true; prompt: string }
      | { ok: false; error: string; code: 'invalid' | 'timeout' | 'aborted' };
  };
  'quorvel.cancelEnhance': { ask: { clientRequestId: string }; answer: { ok: true } };
}

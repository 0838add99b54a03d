import type { AriaLabelConfig } from '@xyflow/react';
import { useMemo } from 'react';
import { useTranslation } from '../language';

/** What the graph widget tells a screen reader by itself, in the language of the window. */
export function useSpokenTexts(): Partial<AriaLabelConfig> {
  const { t, language } = useTranslation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the texts are those of the language
  return useMemo(() => {
    const keys = t('canvas.spoken.keys');
    return {
      'node.a11yDescription.default': keys,
      'node.a11yDescription.keyboardDisabled': keys,
      'node.a11yDescription.ariaLiveMessage': ({ x, y }) => t('canvas.spoken.moved', { x, y }),
      'handle.ariaLabel': t('canvas.spoken.handle'),
    };
  }, [language]);
}

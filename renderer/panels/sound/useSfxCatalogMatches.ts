/*
 * Turns a description into a few library matches once typing has settled. Each answer is stored
 * with the prompt it belongs to, and comparing the two tells whether a search is still under way.
 */
import { useEffect, useState } from 'react';
import type { SfxMatch } from '../../../common/sounds';
import { searchSfxCatalog } from '../../stores';
import { useSettled } from './useSettled';

const SHOWN_MATCHES = 5;
const NONE: readonly SfxMatch[] = [];

/** The sounds of the library that fit a description best. While it changes, those of the one before stay. */
export function useSfxCatalogMatches(description: string): {
  matches: readonly SfxMatch[];
  isLoading: boolean;
} {
  const prompt = useSettled(description);
  const [found, setFound] = useState({ prompt: '', matches: NONE });
  useEffect(() => {
    // An empty prompt asks for nothing; the return below hides older matches.
    if (!prompt) return;
    let isGone = false;
    searchSfxCatalog({ prompt, limit: SHOWN_MATCHES })
      .then(
        (answer) => (answer.success ? answer.matches : NONE),
        () => NONE,
      )
      .then((matches) => isGone || setFound({ prompt, matches }));
    // A late answer to an earlier prompt must not replace newer matches.
    return () => {
      isGone = true;
    };
  }, [prompt]);
  return { matches: prompt ? found.matches : NONE, isLoading: prompt !== '' && found.prompt !== prompt };
}

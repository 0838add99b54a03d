import {
  promptOfAnchorOrder,
  resolveCharacterAnchorPrompt,
  type SeriesCharacter,
} from '../../../common/series';
import type { MediaTaskItem } from '../../../common/tasks';
import type { VisualSpec } from '../../../common/visualSpec';

/** What the present picture of a character was drawn from; where the queue has forgotten it, what the card says. */
export function promptOfPortrait(
  tasks: readonly MediaTaskItem[],
  character: SeriesCharacter,
  spec: VisualSpec | null,
): string {
  // The newest comes first: each takes the place, and the address, of the one before.
  const order = tasks.find(
    ({ status, assetUrl, request }) =>
      status === 'completed' && request.characterId === character.id && assetUrl === character.anchorImageUrl,
  );
  const ordered = order?.request.prompt;
  return typeof ordered === 'string'
    ? promptOfAnchorOrder(ordered)
    : resolveCharacterAnchorPrompt(character, spec);
}

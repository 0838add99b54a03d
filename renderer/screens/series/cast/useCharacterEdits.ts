import { useState } from 'react';
import {
  buildCharacterAnchorPrompt,
  ownAnchorPrompt,
  resolveCharacterProfile,
  type SeriesCharacter,
} from '../../../../common/series';
import { useProjectStore } from '../../../stores';
import { type CharacterDraft, changedProfile, toCharacterDraft } from './characterDraft';

/**
 * What the user has typed about a character. The fields that were not touched follow the file, in which agents and
 * finished pictures may be writing.
 */
export function useCharacterEdits(character: SeriesCharacter) {
  const spec = useProjectStore((state) => state.visualSpec);
  const [edits, setEdits] = useState<Partial<CharacterDraft>>({});
  const [typedPrompt, setTypedPrompt] = useState<string>();

  const draft: CharacterDraft = { ...toCharacterDraft(character), ...edits };
  const profile = changedProfile(character, draft);
  const isChanged = Object.keys(profile).length > 0;
  // A written prompt tells of the old profile.
  const written = isChanged ? undefined : ownAnchorPrompt(character);
  const built = buildCharacterAnchorPrompt({ ...character, ...profile }, spec);
  const prompt = typedPrompt ?? written ?? built;

  const typed = typedPrompt?.trim();
  // One that is emptied, or typed back to what is built, is none.
  const ownPrompt = typed === undefined ? written : typed && typed !== built ? typed : undefined;
  const isPromptChanged = ownPrompt !== ownAnchorPrompt(character);
  const changes: Partial<SeriesCharacter> = {
    ...profile,
    ...(isPromptChanged && {
      anchorPrompt: ownPrompt,
      anchorPromptSource: ownPrompt ? 'user' : undefined,
    }),
  };

  return {
    draft,
    prompt,
    /** The prompt that goes with an order; without one it is built at that moment, from what holds then. */
    ownPrompt,
    /** The fields to write. */
    changes,
    isDirty: isChanged || isPromptChanged,
    hasName: draft.name.trim() !== '',
    change(field: Partial<CharacterDraft>): void {
      setEdits((now) => ({ ...now, ...field }));
      setTypedPrompt(undefined);
    },
    typePrompt: setTypedPrompt,
    /** Lets go of what was written just now; what was typed since stays. */
    forgetWritten(): void {
      setEdits((now) =>
        Object.fromEntries(
          Object.entries(now).filter(([field, value]) => value !== edits[field as keyof CharacterDraft]),
        ),
      );
      setTypedPrompt((now) => (now === typedPrompt ? undefined : now));
    },
    name: resolveCharacterProfile(character).name,
  };
}

import { useState } from 'react';
import {
  buildCharacterAnchorPrompt,
  ownAnchorPrompt,
  resolveCharacterProfile,
  type SeriesCharacter,
} from '../../../../common/series';
import { promptOfPortrait, useMediaTaskStore, useProjectStore } from '../../../stores';
import { type CharacterDraft, changedProfile, toCharacterDraft } from './characterDraft';

/** A prompt that follows the fields, whatever the file says. */
const BUILT = null;

/**
 * What the user has typed about a character. The fields that were not touched follow the file, in which agents and
 * finished pictures may be writing.
 */
export function useCharacterEdits(character: SeriesCharacter) {
  const spec = useProjectStore((state) => state.visualSpec);
  const drawnFrom = useMediaTaskStore(({ tasks }) => promptOfPortrait(tasks, character, spec));
  const [edits, setEdits] = useState<Partial<CharacterDraft>>({});
  const [typedPrompt, setTypedPrompt] = useState<string | typeof BUILT>();
  const [letGo, setLetGo] = useState<string>();

  const draft: CharacterDraft = { ...toCharacterDraft(character), ...edits };
  const profile = changedProfile(character, draft);
  const isChanged = Object.keys(profile).length > 0;
  const stored = ownAnchorPrompt(character);
  // What an agent has written tells of the old profile; the user's own words stay.
  const isOfUser = character.anchorPromptSource === 'user';
  const written = isChanged && !isOfUser ? undefined : stored;
  const built = buildCharacterAnchorPrompt({ ...character, ...profile }, spec);

  const typed = typedPrompt?.trim();
  // One that is emptied, or typed back to what is built, is none.
  const ownPrompt = typedPrompt === undefined ? written : typed && typed !== built ? typed : undefined;
  const isPromptChanged = ownPrompt !== stored;
  const changes: Partial<SeriesCharacter> = {
    ...profile,
    ...(isPromptChanged && {
      anchorPrompt: ownPrompt,
      anchorPromptSource: ownPrompt ? 'user' : undefined,
    }),
  };

  return {
    draft,
    prompt: typedPrompt ?? ownPrompt ?? built,
    /** The prompt that goes with an order; without one it is built at that moment, from what holds then. */
    ownPrompt,
    /** It is the user's: no field changes it. */
    isPromptTyped: ownPrompt !== undefined && (typedPrompt !== undefined || isOfUser),
    /** The next picture is drawn from other words than the present one, but shows the same face. */
    keepsFace: letGo !== drawnFrom && ('fixedTraits' in profile || (ownPrompt ?? built) !== drawnFrom),
    /** Until there is a new picture. */
    letFaceGo: () => setLetGo(drawnFrom),
    /** The fields to write. */
    changes,
    isDirty: isChanged || isPromptChanged,
    hasName: draft.name.trim() !== '',
    change(field: Partial<CharacterDraft>): void {
      setEdits((now) => ({ ...now, ...field }));
      if (typedPrompt !== undefined && !ownPrompt) setTypedPrompt(BUILT);
    },
    typePrompt: (prompt: string) => setTypedPrompt(prompt),
    buildPrompt: () => setTypedPrompt(BUILT),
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

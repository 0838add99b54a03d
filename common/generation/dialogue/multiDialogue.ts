export const MAX_DIALOGUE_SPEAKERS = 8;

/** "[s1] Hello": one digit, in lower case. Every other line is a note that nobody speaks. */
const SPEAKER_TAG_LINE = /^(\s*)\[s([1-8])\](.*)$/;

/** One speaker of a dialogue, with the voice to speak in. */
export type DialogueCastMember = {
  characterId: string;
  name: string;
  avatarUrl?: string;
  /** 1 to 8, as in the script's "[s1]". */
  speakerIndex: number;
  referenceAudioUrl: string;
};

export interface DialogueLine {
  speakerIndex: number;
  line: string;
}

export function parseDialogueScript(script: string): DialogueLine[] {
  return linesOf(script).flatMap((line) => {
    const [, , speaker, words = ''] = SPEAKER_TAG_LINE.exec(line.trimEnd()) ?? [];
    return speaker ? [{ speakerIndex: Number(speaker), line: words.trimStart() }] : [];
  });
}

export type MultiDialogueErrorCode =
  | 'cast_empty'
  | 'cast_too_many'
  | 'cast_index_mismatch'
  | 'cast_missing_audio'
  | 'script_empty'
  | 'speaker_out_of_range'
  | 'speaker_hole_or_unused_cast';

/** The first thing the user must mend; its text is "canvas.aiMultiDialogue.validation.<code>". */
export function validateMultiDialogue(dialogue: {
  scriptText: string;
  cast: readonly DialogueCastMember[];
}): { ok: true } | { ok: false; error: MultiDialogueErrorCode } {
  const error = errorOf(dialogue);
  return error ? { ok: false, error } : { ok: true };
}

function errorOf({ scriptText, cast }: Parameters<typeof validateMultiDialogue>[0]) {
  if (cast.length === 0) return 'cast_empty';
  if (cast.length > MAX_DIALOGUE_SPEAKERS) return 'cast_too_many';
  for (const [index, member] of cast.entries()) {
    if (member.speakerIndex !== index + 1) return 'cast_index_mismatch';
    if (!member.referenceAudioUrl?.trim()) return 'cast_missing_audio';
  }
  const speaking = new Set(parseDialogueScript(scriptText).map(({ speakerIndex }) => speakerIndex));
  if (speaking.size === 0) return 'script_empty';
  if (Math.max(...speaking) > cast.length) return 'speaker_out_of_range';
  return speaking.size < cast.length ? 'speaker_hole_or_unused_cast' : undefined;
}

/** What is ordered: the script, and the voices in the order of its tags. */
export function multiDialogueOrderOf(dialogue: { scriptText: string; cast: readonly DialogueCastMember[] }) {
  const inOrder = dialogue.cast.toSorted((a, b) => a.speakerIndex - b.speakerIndex);
  return {
    prompt: linesOf(dialogue.scriptText).join('\n').trim(),
    audioPaths: inOrder.map(({ referenceAudioUrl }) => referenceAudioUrl),
  };
}

/** Somebody who is in the cast already keeps the number, and the cast stays the same object. */
export function addDialogueCastMember(
  cast: DialogueCastMember[],
  character: { id: string; name: string; avatarUrl?: string; referenceAudioUrl?: string },
): { cast: DialogueCastMember[]; speakerIndex: number } | { error: 'missing_audio' | 'full' } {
  const { id: characterId, name, avatarUrl, referenceAudioUrl } = character;
  const known = cast.find((member) => member.characterId === characterId);
  if (known) return { cast, speakerIndex: known.speakerIndex };
  if (!referenceAudioUrl?.trim()) return { error: 'missing_audio' };
  if (cast.length >= MAX_DIALOGUE_SPEAKERS) return { error: 'full' };
  const speakerIndex = cast.length + 1;
  return {
    cast: [...cast, { characterId, name, avatarUrl, speakerIndex, referenceAudioUrl }],
    speakerIndex,
  };
}

/** The others close up, in the cast as in the tags of the script; what the removed one said goes too. */
export function removeDialogueCastMember(
  cast: DialogueCastMember[],
  scriptText: string,
  characterId: string,
): { cast: DialogueCastMember[]; scriptText: string } {
  const remaining = cast.filter((member) => member.characterId !== characterId);
  if (remaining.length === cast.length) return { cast, scriptText };
  const newNumbers = new Map(remaining.map(({ speakerIndex }, index) => [speakerIndex, index + 1]));
  const lines = linesOf(scriptText).flatMap((line) => {
    const [, indent, speaker, words = ''] = SPEAKER_TAG_LINE.exec(line) ?? [];
    if (!speaker) return [line];
    const number = newNumbers.get(Number(speaker));
    return number ? [`${indent}[s${number}]${words.trimEnd()}`] : [];
  });
  return {
    cast: remaining.map((member, index) => ({ ...member, speakerIndex: index + 1 })),
    scriptText: withoutBlankEnd(lines).join('\n'),
  };
}

function linesOf(script: string): string[] {
  return script.replaceAll('\r\n', '\n').split('\n');
}

function withoutBlankEnd(lines: string[]): string[] {
  return lines.slice(0, lines.findLastIndex((line) => line.trim() !== '') + 1);
}

import { groupBy } from '../../../../common/lists';
import type { TtsVoice } from '../../../../common/settings';

const byChinese = new Intl.Collator('zh').compare;

export interface VoiceGroup {
  label: string;
  voices: TtsVoice[];
}

/** By category, in the order in which they come; `unnamed` is what those without one are called. */
export function groupVoices(voices: readonly TtsVoice[], unnamed: string): VoiceGroup[] {
  const groups = groupBy(voices, ({ category }) => category?.trim() || unnamed);
  return [...groups].map(([label, members]) => ({ label, voices: members }));
}

export const inOrderOfLabels = (groups: readonly VoiceGroup[]) =>
  groups.toSorted((one, other) => byChinese(one.label, other.label));

/** `term` is in lower case. */
export function voiceMatchesSearch({ name, id, category = '' }: TtsVoice, term: string): boolean {
  return [name, id, category].join(' ').toLowerCase().includes(term);
}

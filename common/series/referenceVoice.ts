import { buildAssetUrl } from '../assets';

/** A recording from which a character's voice is cloned: a file of the user's, or the preview of a catalog voice. */
export type ReferenceAudioImport =
  { source: 'manual'; sourcePath: string } | { source: 'voice'; previewUrl: string; sourceVoiceId: string };

export const REFERENCE_AUDIO_EXTENSIONS = ['.wav', '.mp3', '.m4a', '.ogg', '.flac'];

/** With or without the dot, in any letter case. */
export function isReferenceAudioExtension(extension: string): boolean {
  return REFERENCE_AUDIO_EXTENSIONS.includes(`.${extension.toLowerCase().replace(/^\./, '')}`);
}

export function isValidReferenceAudioDuration(seconds: number): boolean {
  return seconds >= 5 && seconds <= 60;
}

/** The address of a character's recording; the extension may lack its dot. */
export function characterAudioAssetUrl(projectId: string, characterId: string, extension: string): string {
  const fileName = `${characterId}.${extension.replace(/^\./, '')}`;
  return buildAssetUrl(projectId, ['audio', 'characters', fileName]);
}

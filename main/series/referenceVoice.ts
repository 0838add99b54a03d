import { rm, stat } from 'node:fs/promises';
import { extname } from 'node:path';
import {
  characterAudioAssetUrl,
  isReferenceAudioExtension,
  isValidReferenceAudioDuration,
  REFERENCE_AUDIO_EXTENSIONS,
  type ReferenceAudioImport,
  type SeriesCharacter,
} from '../../common/series';
import { copyFileAtomic, renameWhenFree, withKeyedLock } from '../../platform/files';
import { FfmpegService } from '../media';
import {
  assertSafePathSegment,
  changeSeriesCharacter,
  getProjectDir,
  readSeriesCharacter,
  resolveAssetUrlToPath,
  resolveInWorkspace,
} from '../projects';
import { request, saveBody } from '../remote';
import { requireSeriesProject } from './requireSeriesProject';

const DOWNLOAD_MS = 60_000;
/** Ends the name of the earlier recording while a new one takes its place. */
const BACKUP = '.voice-restore.bak';

/** Gives a character the recording its voice is cloned from. After a failure it has the one it had before. */
export async function importCharacterReferenceAudio(
  projectId: string,
  characterId: string,
  recording: ReferenceAudioImport,
): Promise<SeriesCharacter> {
  await requireSeriesProject(projectId);
  return withVoiceLock(projectId, characterId, async (voiceFile) => {
    await readSeriesCharacter(projectId, characterId);
    const extension = extensionOf(recording);
    const incoming = voiceFile(`.importing${extension}`);
    try {
      await fetchRecording(recording, incoming);
      if (!isValidReferenceAudioDuration(await new FfmpegService().getDuration(incoming))) {
        throw new Error('Reference audio must be between 5 seconds and 1 minute');
      }
      const target = voiceFile(extension);
      const character = await replaceFile(incoming, target, voiceFile(BACKUP), () =>
        changeSeriesCharacter(projectId, characterId, () => ({
          referenceAudioUrl: characterAudioAssetUrl(projectId, characterId, extension),
          referenceAudioSource: recording.source,
          sourceVoiceId: recording.source === 'voice' ? recording.sourceVoiceId : undefined,
          voiceStatus: 'ready',
        })),
      );
      await removeFiles(REFERENCE_AUDIO_EXTENSIONS.filter((other) => other !== extension).map(voiceFile));
      return character;
    } finally {
      await removeFiles([incoming]);
    }
  });
}

/** The record comes first: it must never name a recording that is gone. */
export async function clearCharacterReferenceAudio(
  projectId: string,
  characterId: string,
): Promise<SeriesCharacter> {
  await requireSeriesProject(projectId);
  return withVoiceLock(projectId, characterId, async (voiceFile) => {
    const character = await changeSeriesCharacter(projectId, characterId, () => ({
      referenceAudioUrl: undefined,
      voiceStatus: 'missing',
    }));
    await removeFiles([...REFERENCE_AUDIO_EXTENSIONS, BACKUP].map(voiceFile));
    return character;
  });
}

/** `voiceFile` gives the path of the character's recording with the given ending. */
function withVoiceLock<Result>(
  projectId: string,
  characterId: string,
  work: (voiceFile: (ending: string) => string) => Promise<Result>,
): Promise<Result> {
  const name = assertSafePathSegment(characterId, 'id');
  const voiceFile = (ending: string) =>
    resolveInWorkspace(getProjectDir(projectId), 'assets', 'audio', 'characters', `${name}${ending}`);
  return withKeyedLock(voiceFile(''), () => {
    // All of them, before anything is changed.
    [...REFERENCE_AUDIO_EXTENSIONS, BACKUP].forEach(voiceFile);
    return work(voiceFile);
  });
}

/** The previews of the voice catalog are MP3. */
function extensionOf(recording: ReferenceAudioImport): string {
  if (recording.source === 'voice') return '.mp3';
  if (!recording.sourcePath) throw new Error('sourcePath is required');
  const extension = extname(recording.sourcePath).toLowerCase();
  if (!isReferenceAudioExtension(extension)) throw new Error('Unsupported reference audio format');
  return extension;
}

async function fetchRecording(recording: ReferenceAudioImport, target: string): Promise<void> {
  if (recording.source === 'manual') {
    await copyFileAtomic(await resolveAssetUrlToPath(recording.sourcePath), target);
    return;
  }
  const { previewUrl, sourceVoiceId } = recording;
  if (!previewUrl || !sourceVoiceId) throw new Error('previewUrl and sourceVoiceId are required');
  const response = await request(previewUrl, { within: DOWNLOAD_MS });
  if (!response.ok) throw new Error(`Failed to fetch preview: ${response.status}`);
  await saveBody(response, target);
}

/** Puts a file in the place of another, and that one back when `then` fails. */
async function replaceFile<Result>(
  incoming: string,
  target: string,
  backup: string,
  then: () => Promise<Result>,
): Promise<Result> {
  // Anything else that bears its name, such as a pipe, could not be copied.
  const hadOne = await stat(target).then(
    (found) => found.isFile(),
    () => false,
  );
  if (hadOne) await copyFileAtomic(target, backup);
  try {
    await renameWhenFree(incoming, target);
    return await then();
  } catch (error) {
    await (hadOne ? renameWhenFree(backup, target) : rm(target, { force: true }));
    throw error;
  } finally {
    await removeFiles([backup]);
  }
}

async function removeFiles(files: string[]): Promise<void> {
  for (const file of files) await rm(file, { force: true });
}

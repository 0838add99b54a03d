/*
 * Attaches the request handlers of the media features in one call, so that a caller need not know
 * their folders. The calls share nothing here: no value passes from one registrar to the next.
 * Attaching them lets windows ask, but does not give the queue its task handlers;
 * registerGenerationTasks does that, and the tests of this folder call both before they order
 * anything.
 */
import { registerGeneratorHandlers } from './deliverables/registerGeneratorHandlers';
import { registerQuorvelHandlers } from './enhance/registerQuorvelHandlers';
import { registerImageHandlers } from './images/registerImageHandlers';
import { registerAiMusicHandlers } from './music/registerAiMusicHandlers';
import { registerAudioHandlers } from './speech/registerAudioHandlers';
import { registerTextHandlers } from './text/registerTextHandlers';
import { registerVideoSegmentHandlers } from './videos/batches/registerVideoSegmentHandlers';
import { registerVideoHandlers } from './videos/registerVideoHandlers';
import { registerVideoToolHandlers } from './videos/tools/registerVideoToolHandlers';
import {
  registerMultiDialogueHandlers,
  registerVoiceCloneHandlers,
} from './voices/registerVoiceTaskHandlers';

/** What windows may ask about media that are made for them. */
export function registerGenerationHandlers(): void {
  registerImageHandlers();
  registerTextHandlers();
  registerAudioHandlers();
  registerVoiceCloneHandlers();
  registerMultiDialogueHandlers();
  registerAiMusicHandlers();
  registerQuorvelHandlers();
  registerVideoHandlers();
  registerVideoToolHandlers();
  registerVideoSegmentHandlers();
  registerGeneratorHandlers();
}

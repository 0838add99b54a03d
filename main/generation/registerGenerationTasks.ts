import { taskQueueService } from '../tasks';
import { registerImageTasks } from './images/imageTasks';
import { generateAiMusicHandler } from './music/musicTask';
import { generateSfxHandler } from './sounds/soundEffectTask';
import { generateAudioHandler } from './speech/speechTask';
import { generateReversePromptHandler } from './text/reversePromptTask';
import { createTextHandler, type WriteText } from './text/textTask';
import { generateVideoHandler } from './videos/videoTasks';
import { generateMultiDialogueHandler } from './voices/multiDialogueTask';
import { generateVoiceCloneHandler } from './voices/voiceCloneTask';

/** Lets the queue make every kind of medium. Texts need the agents, whose way to write one is handed in. */
export function registerGenerationTasks({ writeText }: { writeText?: WriteText } = {}): void {
  registerImageTasks();
  for (const handler of [
    createTextHandler(writeText),
    generateReversePromptHandler,
    generateAudioHandler,
    generateAiMusicHandler,
    generateSfxHandler,
    generateVoiceCloneHandler,
    generateMultiDialogueHandler,
    generateVideoHandler,
  ]) {
    taskQueueService.registerHandler(handler);
  }
}

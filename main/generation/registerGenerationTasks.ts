import { taskResultAssetUrl } from '../../common/tasks';
import { supabaseAuthService } from '../account';
import { tellWrittenMedia } from '../projects';
import { taskQueueService } from '../tasks';
import { forgetUnusedOrderKeys } from './gateway/gatewayOfOrder';
import { keepChoices } from './gateway/keepChoices';
import { keepModelOf } from './gateway/keepModelOf';
import { registerImageTasks } from './images/imageTasks';
import { generateAiMusicHandler } from './music/musicTask';
import { generateSfxHandler } from './sounds/soundEffectTask';
import { generateAudioHandler } from './speech/speechTask';
import { generateReversePromptHandler } from './text/reversePromptTask';
import { createTextHandler, type WriteText } from './text/textTask';
import { generateVideoHandler } from './videos/videoTasks';
import { generateMultiDialogueHandler } from './voices/multiDialogueTask';
import { generateVoiceCloneHandler } from './voices/voiceCloneTask';

/** Another gateway may take what this one refuses for now. */
const orderElsewhere = () => taskQueueService.endRests();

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
  taskQueueService.registerTaskCompleteHook(async (task) => {
    const address = task.status === 'completed' && taskResultAssetUrl(task);
    // The windows are told all the same that the task has ended; a file that is gone again needs no version.
    if (address) await tellWrittenMedia(address).catch(() => undefined);
  });
  taskQueueService.registerTaskCompleteHook(forgetUnusedOrderKeys);
  supabaseAuthService.onAccountChange(orderElsewhere);
  taskQueueService.registerTaskQueuedHook((task) => {
    keepModelOf(task).catch((error) =>
      console.error('[generation] The gateway of a model is not kept:', error),
    );
    keepChoices(task).catch((error) =>
      console.error('[generation] What was chosen for the gateway is not kept:', error),
    );
  });
}

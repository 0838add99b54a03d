import { join } from 'node:path';
import {
  downloadGatewayFile,
  pollGatewayJob,
  submitGatewayJob,
} from '../../main/generation/gateway/gatewayJobs';
import { memoryDbClient, startMemoryDatabase } from '../../main/memory';
import { getProjectDir } from '../../main/projects';
import { type RemoteTaskHandler, taskQueueService } from '../../main/tasks/queue';

// The queue of the real program with one kind of work, as a process of its own that a test can kill:
// a picture that the gateway makes in its own time. Orders one at the first start and ends when it is there.

const pictures: RemoteTaskHandler = {
  type: 'generate-image',
  submit: ({ prompt }) => submitGatewayJob({ kind: 'Image', model: 'image-1', body: { prompt } }),
  async poll(externalTaskId, { ordered }) {
    const { status, url, error } = await pollGatewayJob({ ...ordered, externalTaskId });
    if (status === 'failed') return { status, error: error?.message };
    return status === 'completed' && url ? { status, result: { url } } : { status: 'running' };
  },
  async download({ url }, _destDir, { projectId }) {
    const file = join(getProjectDir(String(projectId)), 'assets', 'images', 'picture.png');
    await downloadGatewayFile({ kind: 'Image', url: String(url), file, medium: 'image' });
    return [file];
  },
};

startMemoryDatabase();
taskQueueService.registerHandler(pictures);
taskQueueService.registerTaskCompleteHook((task) => {
  console.log(JSON.stringify(task));
  process.exit();
});
await taskQueueService.init(memoryDbClient);
if (taskQueueService.getQueue().length === 0) {
  const pollConfig = { pollIntervalMs: 20 };
  taskQueueService.enqueue('generate-image', { projectId: 'project-1', prompt: 'a red door', pollConfig });
}

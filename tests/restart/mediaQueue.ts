import { supabaseAuthService } from '../../main/account';
import { registerCanvasHandlers } from '../../main/canvas';
import { registerGenerationHandlers, registerGenerationTasks } from '../../main/generation';
import { memoryDbClient, startMemoryDatabase } from '../../main/memory';
import { taskQueueService } from '../../main/tasks';
import { ask } from '../askAsWindow';

// The media jobs of the real program as a process of their own that a test can kill. The arguments are the account and
// a list of requests as JSON, asked one after the other. It ends when no task is left to do, and tells the answers and
// the tasks.

const [email = '', password = '', requests = '[]'] = process.argv.slice(2);

await supabaseAuthService.login(email, password);
startMemoryDatabase();
registerGenerationTasks();
registerGenerationHandlers();
registerCanvasHandlers();
const answers: unknown[] = [];
let isAsking = true;
// After the hook that writes results into their nodes.
taskQueueService.registerTaskCompleteHook(endWhenDone);
await taskQueueService.init(memoryDbClient);

for (const [channel, payload] of JSON.parse(requests)) answers.push(await ask(channel, payload));
isAsking = false;
endWhenDone();

function endWhenDone(): void {
  if (isAsking || taskQueueService.countUnfinished() > 0) return;
  console.log(JSON.stringify({ answers, tasks: taskQueueService.getQueue() }));
  process.exit();
}

// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { ipcFail, ipcOk } from '../../../bridge';
import {
  type CanvasNode,
  mapNodes,
  mergeCanvasTexts,
  patchData,
  readOpenCanvas,
  serializeCanvasDocument,
  withTaskResult,
} from '../../../common/canvas';
import type { MediaTaskItem } from '../../../common/tasks';
import { installTestBridge } from '../../installTestBridge';
import { useCanvasStore } from './useCanvasStore';

/** The same sequence at each run. */
function randomNumbers(seed: number) {
  let state = seed;
  return (below: number) => {
    // Math.imul keeps the low 32 bits and >>> 0 makes them unsigned, so the quotient below stays
    // under 1. Seed 1 first gives 1015568748, about 0.236 of 2 ** 32: random(4) is then 0 and
    // random(6) is 1.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
}

const canvas = () => useCanvasStore.getState();
const image = (id: string) => ({ id, type: 'aiImage', data: { prompt: 'sea', model: 'm' } });

/**
 * A user, an agent and jobs at one canvas, while every request and notice takes its time. Each writes fields of its
 * own, so at the end all of them must hold what was written last.
 */
async function play(seed: number) {
  const random = randomNumbers(seed);
  const pause = async () => {
    for (let turns = random(4); turns > 0; turns -= 1) await new Promise(setImmediate);
  };
  // Plays the file on disk. Only changeFile and the save below write it, each without an await
  // between reading and writing, so neither can overwrite the other halfway.
  let file = JSON.stringify({ nodes: [image('a'), image('b'), image('c')], edges: [] });
  const expected = new Map<string, Record<string, unknown>>([
    ['a', {}],
    ['b', {}],
    ['c', {}],
  ]);
  const jobs: MediaTaskItem[] = [];
  let count = 0;
  let errands: Promise<unknown>[] = [];
  const later = (work: () => unknown) => errands.push(pause().then(work));

  /** The queue's news come in their order. */
  let lastNews: Promise<unknown> = Promise.resolve();
  const tellQueue = () => {
    // A copy, because endJob changes the same job objects while this news is still on its way.
    const tasks = structuredClone(jobs);
    lastNews = lastNews.then(pause).then(() => bridge.send('mediaTask:onQueueUpdated', { tasks }));
    errands.push(lastNews);
  };

  // Writes past the window, as an agent or the main process does, and tells of it a little later.
  // Gives false when the node is gone or the change leaves it as it was.
  const changeFile = (nodeId: string, change: (node: CanvasNode) => CanvasNode) => {
    const { nodes, edges } = readOpenCanvas(file);
    const changed = mapNodes(nodes, (node) => (node.id === nodeId ? change(node) : node));
    file = serializeCanvasDocument(changed, edges);
    later(() => bridge.send('file:watcher:changed', { projectId: 'p', scopes: ['canvas'] }));
    return changed !== nodes;
  };
  const bridge = installTestBridge({
    'file:exists': ipcOk({ exists: true }),
    'file:open': async () => {
      await pause();
      // Read between two pauses: the file may have moved on by the time this content arrives.
      const content = file;
      await pause();
      return ipcOk({ path: '', content });
    },
    'file:save': async ({ base, content = '' }) => {
      await pause();
      // About one save in six fails, before the file is touched, so the edits must survive in the
      // window until a later try.
      if (random(6) === 0) return ipcFail('disk full');
      file = mergeCanvasTexts(base, content, file);
      // Kept before the pause: the answer has to tell what this save wrote, not what came into the
      // file afterwards.
      const written = file;
      await pause();
      return ipcOk({ path: '', content: written });
    },
    'mediaTask:getQueue': async () => {
      await pause();
      return { success: true, tasks: jobs.filter(({ status }) => status === 'generating') };
    },
    'image:generate': async ({ nodeId }) => {
      await pause();
      count += 1;
      const request = { nodeId, projectId: 'p' };
      changeFile(nodeId!, (node) => patchData(node, { status: 'generating', errorMessage: undefined }));
      // Without updatedAt the comparison with the start in followJobs is false, so the end of the
      // job counts as news.
      jobs.push({
        ...request,
        id: `t${count}`,
        queueType: 'generate-image',
        status: 'generating',
        request,
      } as never);
      tellQueue();
      return { success: true, taskId: `t${count}` };
    },
  });
  const endJob = (job: MediaTaskItem) => {
    job.status = 'completed';
    job.assetUrl = `asset://p/images/${job.id}.png`;
    const result = { status: 'done' as const, resultImageUrl: job.assetUrl };
    const isFilled = changeFile(job.nodeId!, (node) =>
      node.data.status === 'generating' ? withTaskResult(node, result) : node,
    );
    // A job fills only a node that still waits for it in the file. If that node was deleted or
    // freed, nothing is expected of the result.
    if (isFilled) Object.assign(expected.get(job.nodeId!) ?? {}, { resultImageUrl: job.assetUrl });
    tellQueue();
  };

  await canvas().loadCanvas('p');
  // Gives undefined for an empty list, since random(0) is 0; callers have to check.
  const one = <Item>(items: readonly Item[]) => items[random(items.length)];
  const steps = [
    () => {
      const node = one(canvas().nodes);
      if (!node || canvas().loading) return;
      count += 1;
      canvas().patchNodeData(node.id, { prompt: `typed ${count}` });
      Object.assign(expected.get(node.id) ?? {}, { prompt: `typed ${count}` });
    },
    () => {
      if (canvas().loading) return;
      const id = canvas().addNode({ kind: 'aiImage', data: { prompt: 'new', model: 'm' } });
      if (id) expected.set(id, {});
    },
    () => {
      const node = one(canvas().nodes);
      if (!node || canvas().loading || canvas().nodes.length < 3) return;
      canvas().deleteNodes([node.id]);
      expected.delete(node.id);
    },
    () => {
      // Chosen from the file, so it may be a node that the window has already deleted or has not
      // seen yet.
      const node = one(readOpenCanvas(file).nodes);
      if (!node) return;
      count += 1;
      const label = `agent ${count}`;
      changeFile(node.id, (old) => patchData(old, { label }));
      Object.assign(expected.get(node.id) ?? {}, { label });
    },
    () => {
      const node = one(canvas().nodes);
      // Not awaited, so later steps can edit, delete or close the canvas while the order is being
      // made.
      if (node && !canvas().loading) errands.push(canvas().generateNode(node.id));
    },
    () => {
      const job = one(jobs.filter(({ status }) => status === 'generating'));
      if (job) endJob(job);
    },
    () => void errands.push(canvas().saveCanvas()),
    () => {
      if (random(4) > 0) return;
      // Closing with unsaved edits leaves them to be saved in the background, and loading at once
      // has to pick them up again.
      canvas().resetCanvas();
      errands.push(canvas().loadCanvas('p'));
    },
    pause,
    pause,
  ];
  // Only pause returns a promise. After any other step the await lets just microtasks run, so
  // several steps can fall between two answers.
  for (let step = 0; step < 40; step += 1) await one(steps)?.();

  const settle = async () => {
    while (errands.length > 0) {
      // Taken out before waiting, because errands add new ones, such as the notice of a changed
      // file.
      const due = errands;
      errands = [];
      await Promise.all(due);
    }
    // Repeated because a save may fail, or an edit may come in while it runs.
    while (canvas().isDirty) await canvas().saveCanvas();
  };
  await settle();
  for (const job of jobs) if (job.status === 'generating') endJob(job);
  await settle();
  // Reads the file once more and frees nodes that still wait although no job is left.
  await canvas().refreshCanvas();
  await settle();
  return { file: readOpenCanvas(file).nodes, open: canvas().nodes, expected };
}

test('nobody loses a change, whatever happens at the same time', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  for (let seed = 1; seed <= 200; seed += 1) {
    const { file, open, expected } = await play(seed);
    for (const nodes of [file, open]) {
      const held = Object.fromEntries(nodes.map(({ id, data }) => [id, data]));
      expect(Object.keys(held).sort(), `seed ${seed}`).toEqual([...expected.keys()].sort());
      // Compares only the fields that were written; status and the like may differ. The seed in
      // the message tells which sequence to play again.
      expect(held, `seed ${seed}`).toMatchObject(Object.fromEntries(expected));
    }
    // A lost order is known here, and in the file with the next edit.
    const waiting = open.filter(({ data }) => data.status === 'generating');
    expect(waiting, `seed ${seed}`).toEqual([]);
    // Else the next loadCanvas would find the same project open and keep its nodes instead of
    // starting from the new file.
    canvas().resetCanvas();
  }
});

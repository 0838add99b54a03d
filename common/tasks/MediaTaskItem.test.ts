/*
 * Checks what windows are told about a stored task: its status, error, address and texts, and
 * whether it may be resumed or has perhaps been paid for. One base task is varied row by row and
 * passed through `toMediaTaskItem`. Two further tables go straight to the helpers for the address
 * of a render and for a model that the service refused.
 */
import { expect, test } from 'vitest';
import { type BackgroundTask, buildRenderOutputUrl, isModelStillRefused, toMediaTaskItem } from '.';

const task = (changes: Partial<BackgroundTask>): BackgroundTask => ({
  id: 't',
  type: 'generate-video',
  status: 'completed',
  args: { projectId: 'p 1' },
  createdAt: 1,
  updatedAt: 2,
  ...changes,
});
/**
 * Resuming needs all three: the status, this exact text and a job id that is not blank. A picture
 * with the same fields still cannot be resumed, since its kind is no remote job.
 */
const timedOut = { status: 'failed', error: 'Task timed out', result: { externalTaskId: 'job' } } as const;

test.each<[string, Partial<BackgroundTask>, object]>([
  ['a running task', { status: 'running' }, { status: 'generating', label: 'Video', source: 'canvas' }],
  ['one cancelled in the queue', { status: 'cancelled' }, { status: 'failed', error: 'Cancelled' }],
  [
    'one cancelled while its order was on the way',
    { status: 'cancelled', error: 'Aborted', result: { orderedAt: 1 } },
    { status: 'failed', error: 'Cancelled after its order', mayBePaid: true },
  ],
  [
    'one cancelled at work',
    { status: 'cancelled', error: 'Aborted' },
    { status: 'failed', error: 'Aborted' },
  ],
  ['a blank label', { args: { label: ' ', source: 'workflow' } }, { label: 'Video', source: 'canvas' }],
  ['a video out of time', timedOut, { canResumePoll: true, mayBePaid: true }],
  ['a picture out of time', { ...timedOut, type: 'generate-image' }, { canResumePoll: false }],
  ['a written file', { result: { paths: ['asset://a'], assetUrl: 'asset://b' } }, { assetUrl: 'asset://a' }],
  [
    'an older picture',
    { result: { imagePath: '/images/a.png' } },
    { assetUrl: 'asset://p%201/images/a.png' },
  ],
  ['a long text', { result: { text: 'x'.repeat(121) } }, { textPreview: `${'x'.repeat(120)}…` }],
  ['a text that just fits', { result: { prompt: 'x'.repeat(120) } }, { textPreview: 'x'.repeat(120) }],
  [
    'a breakdown',
    { type: 'video-vudezi', result: { briefPath: 'b', reportMarkdown: '# r', paths: ['x'] } },
    {
      assetUrl: undefined,
      resultText: '# r',
      vudeziMeta: { videoName: '视频拉片', durationSec: 0, hasBrief: true },
    },
  ],
  [
    'a rendered film',
    {
      type: 'zeravuraru-render',
      result: { outputPath: '/home/me/films/p 1/episodes/ep-002/exports/final.mp4' },
    },
    { assetUrl: 'projectfile://p%201/episodes/ep-002/exports/final.mp4' },
  ],
])('%s', (_, changes, item) => {
  // Only the fields named in a row are compared. With `orderedAt` but no `order`, a cancelled task
  // counts as perhaps paid, and that replaces its stored "Aborted"; without `orderedAt` the stored
  // text stays.
  expect(toMediaTaskItem(task(changes))).toMatchObject(item);
});

test('a scheduled run is no media task', () => {
  expect(toMediaTaskItem(task({ type: 'run-scheduled-task' }))).toBeUndefined();
});

// The arguments are project id, output path, format and export path. The export path wins over the
// output path, and without both the format makes the name. An absolute path is cut behind the
// project's folder, not at the first match of the id: "/home/ann/.tessaloom/projects/ann/a.mp4"
// gives "a.mp4". An empty id gives no address.
test.each<[Parameters<typeof buildRenderOutputUrl>, string | undefined]>([
  [['P', undefined, 'webm'], 'projectfile://P/exports/final.webm'],
  [['P', undefined, 'png-sequence'], 'projectfile://P/exports/final-sequence'],
  [['P', 'other/final.mp4', 'mp4', 'exports\\mine.mp4'], 'projectfile://P/exports/mine.mp4'],
  [['P', 'asset://P/a.mp4'], 'asset://P/a.mp4'],
  [['P', 'C:\\projects\\P\\exports\\final.mp4'], 'projectfile://P/exports/final.mp4'],
  [['ann', '/home/ann/.tessaloom/projects/ann/a.mp4'], 'projectfile://ann/a.mp4'],
  [['P', '/films/P/a.mp4'], 'projectfile://P/a.mp4'],
  [['', '/projects/P/a.mp4'], undefined],
])('the address of a render %j', (args, url) => {
  expect(buildRenderOutputUrl(...args)).toBe(url);
});

test.each<[string, string, object, boolean]>([
  ['the settings have no other', 'old', { named: 'old' }, true],
  ['the settings name the same', 'old', { named: 'old', ofSettings: 'old' }, true],
  ['that of the settings was refused, too', 'new', { named: 'old', ofSettings: 'new' }, true],
  ['the settings name another one since', 'new', { named: 'old', ofSettings: 'newer' }, false],
  ['another one was picked for the node', 'new', { named: 'picked', ofSettings: 'new' }, false],
])('a node is held up for its model: %s', (_case, refusedModel, now, isHeldUp) => {
  // The order named "old"; a `refusedModel` of "new" means that the model of the settings was
  // tried as well. Naming "old" again therefore releases nothing, while "picked" is neither of the
  // two and does so before the settings are looked at.
  const failed = task({ status: 'failed', args: { model: 'old' }, result: { refusedModel } });
  expect(isModelStillRefused(failed, now)).toBe(isHeldUp);
  expect(isModelStillRefused({ ...failed, result: {} }, now)).toBe(false);
});

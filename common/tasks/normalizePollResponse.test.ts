/*
 * Feeds answers of many shapes to `normalizePollResponse` and checks the status, address and error
 * it draws from up to three nested layers. A second table passes the flag for a refused request,
 * which turns any reason found into a failure. The last one covers `toGatewayContentUrl`, which
 * changes the address of a task but leaves that of a file alone.
 */
import { expect, test } from 'vitest';
import { normalizePollResponse, toGatewayContentUrl } from '.';

const file = 'https://files.example/a.mp4';
/**
 * Has the path of a task at the gateway, so it is taken as a result only when no file address is
 * found in any layer.
 */
const task = 'https://gateway.example/v1/video/generations/7';

test.each([
  ['capitals', { status: 'SUCCESS', video_url: file }, { status: 'completed', url: file }],
  [
    'the inner end wins over the outer state',
    { data: { status: 'processing', data: { status: 'succeeded', output: { url: file } } } },
    { status: 'completed', url: file },
  ],
  ['an inner state does not', { status: 'done', data: { state: 'running' } }, { status: 'completed' }],
  ['a file before a task', { result_url: task, results: [{ fileUrl: file }] }, { url: file }],
  ['a file of an inner layer before a task', { url: task, data: { url: file } }, { url: file }],
  ['a task when there is nothing else', { status: 'done', url: task }, { status: 'completed', url: task }],
  ['content of an output list', { output: [{ content: [{ url: file }] }] }, { url: file }],
  ['a status of the output', { output: { task_status: 'PENDING' } }, { status: 'queued' }],
  ['an unknown word', { status: 'dreaming' }, { status: 'dreaming' }],
  [
    'what the service has cancelled',
    { data: { status: 'CANCELLED', error: { message: 'no credit' } } },
    { status: 'failed', error: { message: 'no credit' } },
  ],
  [
    'an error beside the state',
    { status: 'fail', error: { message: 'too dark' } },
    { status: 'failed', error: { message: 'too dark' } },
  ],
  ...['error', 'expired', 'rejected', 'timeout'].map((status): [string, object, object] => [
    `the end "${status}", with its reason as a plain text`,
    { code: 0, msg: 'All is well', data: { status, error: 'too dark' } },
    { status: 'failed', error: { message: 'too dark' } },
  ]),
  [
    'a reason that has a field of its own',
    { code: 'success', data: { status: 'FAILURE', fail_reason: 'too dark', data: { message: 'SUCCEED' } } },
    { status: 'failed', error: { message: 'too dark' } },
  ],
  [
    'the address of a film in that field',
    { code: 'success', data: { status: 'SUCCESS', fail_reason: file } },
    { status: 'completed', url: file },
  ],
  [
    'words in that field beside a finished film',
    { data: { status: 'SUCCESS', fail_reason: 'none', url: file } },
    { status: 'completed', url: file },
  ],
  ['a failure without a reason', { code: 0, msg: 'Fine', data: { status: 'error' } }, { status: 'failed' }],
  [
    'a refusal without a state',
    { code: 'task_not_exist', message: 'Task not found', data: null },
    { status: 'failed', error: { message: 'Task not found' } },
  ],
  ['only a code of success', { code: 'success' }, {}],
  ['a refusal that names no code', { error: { message: 'Invalid token' } }, {}],
  ['no record', ['done'], {}],
])('poll answer: %s', (_, answer, expected) => {
  // `toEqual` also fails on a field that is set but not expected, so `{}` means that the answer
  // told nothing. In the rows with "All is well" and "Fine" the failure lies in `data`, and the
  // search for a reason starts there: the outer `msg` never becomes the error.
  expect(normalizePollResponse(answer)).toEqual(expected);
});

test.each([
  [{ error: { message: 'No such model' } }, 'No such model'],
  [{ error: 'No such model' }, 'No such model'],
  [{ status: 'processing', data: { message: 'Not allowed' } }, 'Not allowed'],
  [{ detail: [{ loc: ['body'], msg: 'No such size' }] }, 'No such size'],
  [{ code: 400, msg: 'No such size' }, 'No such size'],
  [{}, undefined],
])('a refusal that says %j', (answer, message) => {
  // With `true` each layer is searched for a reason, and one that is found overrides the state:
  // "processing" with "Not allowed" inside becomes "failed".
  const { error, status } = normalizePollResponse(answer, true);
  // Without a message `message && 'failed'` is undefined as well: a refusal that gives no reason
  // and no state must not end the job.
  expect([status, error?.message]).toEqual([message && 'failed', message]);
});

// "/content" goes behind the path and before the query, after a closing slash is dropped. An
// address that already ends so, a name ending in ".mp4" and a text that is no address come back
// unchanged.
test.each([
  ['https://g.example/v1/videos/7/', 'https://g.example/v1/videos/7/content'],
  [`${task}?part=1`, `${task}/content?part=1`],
  ['https://g.example/api/paas/v4/videos/7', 'https://g.example/api/paas/v4/videos/7/content'],
  ['https://g.example/v1beta/openai/videos/7', 'https://g.example/v1beta/openai/videos/7/content'],
  ['https://cdn.example/v3/videos/7.mp4', 'https://cdn.example/v3/videos/7.mp4'],
  ['https://g.example/v1/videos/7/content', 'https://g.example/v1/videos/7/content'],
  [file, file],
  ['no address', 'no address'],
])('the content of %s', (url, expected) => {
  expect(toGatewayContentUrl(url)).toBe(expected);
});

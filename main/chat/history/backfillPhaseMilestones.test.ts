/*
 * Checks which finished steps a reply takes over from the disk, and where their lines go. Most
 * cases pass in a made-up disk through the options, so that only the reply's own parts decide the
 * result. The last test reads a real project folder instead, to see when a canvas counts as
 * finished work.
 */
import { expect, test } from 'vitest';
import {
  buildErrorMilestone,
  buildFileMilestone,
  buildRunningMilestone,
  type MessagePart,
  milestoneFingerprint,
  toMilestonePart,
} from '../../../common/chat';
import { emptyShot } from '../../../common/storyboard';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { backfillPhaseMilestones, readDiskMilestoneParts } from '..';

const call = (toolName: string): MessagePart => ({ type: 'tool-call', content: '{}', toolName });
const text = (content: string): MessagePart => ({ type: 'text', content });
/**
 * Both steps are done on this disk, the researcher first; a case that expects only the script thus
 * also shows that a step not begun is passed over.
 */
const onDisk = async () =>
  ['researcher', 'viral-writer'].map((agent) => toMilestonePart(buildFileMilestone(agent, 'found')));

const running = toMilestonePart(buildRunningMilestone('viral-writer'));
const failed = toMilestonePart(buildErrorMilestone('viral-writer', 'too short'));
const refusal = JSON.stringify({ text: '[Delegation Rejected] Not now.' });
/**
 * Call and result share toolCallId '1', by which the refused call is left out of the steps begun.
 */
const turnedDown: MessagePart[] = [
  { ...call('agent-viralWriter'), toolCallId: '1' },
  { type: 'tool-result', toolName: 'agent-viralWriter', toolCallId: '1', content: refusal },
];

// Each row holds a name, the reply, and what is expected given the disk. A running line opens its
// step even after a complete one, but in the second row the disk's line is already in the reply
// and is not added twice. A call of 'delegate' names no agent, so it opens every step that has not
// ended.
test.each<[string, MessagePart[], (disk: MessagePart[]) => MessagePart[]]>([
  ['in place of a step that was cut off', [running, text('b')], ([, script]) => [script!, text('b')]],
  [
    'nothing new of a step that was cut off when it was done again',
    [toMilestonePart(buildFileMilestone('viral-writer', 'found')), running],
    ([, script]) => [script!, running],
  ],
  [
    'after the agent it called',
    [call('agent-viralWriter')],
    ([, script]) => [call('agent-viralWriter'), script!],
  ],
  ['all, when it does not say whom it called', [call('delegate')], (disk) => [call('delegate'), ...disk]],
  [
    'nothing of a step that failed in it',
    [call('agent-viralWriter'), failed],
    () => [call('agent-viralWriter'), failed],
  ],
  ['nothing of a step that was not allowed to begin', turnedDown, () => turnedDown],
  [
    'nothing when it had an article written',
    [{ ...call('dispatch_workflow'), content: '{"workflowId":"article"}' }],
    () => [{ ...call('dispatch_workflow'), content: '{"workflowId":"article"}' }],
  ],
  ['nothing when it delegated nothing', [text('a'), call('read_file')], () => [text('a'), call('read_file')]],
])('a reply gains of what lies on the disk: %s', async (_, parts, expected) => {
  const gained = await backfillPhaseMilestones('p', parts, { onDisk });
  expect(gained).toEqual(expected(await onDisk()));
  // The very same array must come back, not just an equal one: the reader takes a new array as a
  // sign that the message has to be written back.
  expect(await backfillPhaseMilestones('p', gained, { onDisk })).toBe(gained);
});

test('what the chat shows already is not shown again', async () => {
  const [research] = await onDisk();
  const readKnown = () => new Set([milestoneFingerprint(research!)!]);
  const parts = await backfillPhaseMilestones('p', [call('delegate')], { onDisk, readKnown });
  // The call opens both steps, but the research is known from elsewhere: the call and the script's
  // line remain.
  expect(parts).toHaveLength(2);
});

test('a canvas without shots is no finished step', async () => {
  useFreshHome();
  await makeProject();
  const picture = { id: 'cat', type: 'aiImage', data: { prompt: 'A cat', resultImageUrl: 'a.png' } };
  const steps = async (nodes: object[]) => {
    putFile('p1', 'canvas.json', JSON.stringify({ nodes, edges: [] }));
    return (await readDiskMilestoneParts('p1')).length;
  };
  const board = { id: 'board', type: 'storyboard', data: { shots: [emptyShot(1)] } };
  // The readings run one after the other, as each overwrites the same canvas.json. A finished
  // picture alone gives no milestone; a storyboard with one shot beside it gives one.
  expect([await steps([picture]), await steps([picture, board])]).toEqual([0, 1]);
});

import { expect, test } from 'vitest';
import {
  buildFileMilestone,
  collectMilestoneFingerprints,
  type MessagePart,
  toMilestonePart,
} from '../../../common/chat';
import { backfillPhaseMilestones } from '..';

const call = (toolName: string): MessagePart => ({ type: 'tool-call', content: '{}', toolName });
const text = (content: string): MessagePart => ({ type: 'text', content });
const onDisk = async () =>
  ['researcher', 'viral-writer'].map((agent) => toMilestonePart(buildFileMilestone(agent, 'found')));

test('a reply that delegated gains the milestones of what lies on disk', async () => {
  const [, script] = await onDisk();
  const research = toMilestonePart(buildFileMilestone('researcher', 'less, at its time'));
  const parts = [text('a'), research, call('agent-viralWriter'), text('b')];
  const gained = await backfillPhaseMilestones('p', parts, { onDisk });
  expect(gained).toEqual({
    parts: [text('a'), research, script, ...parts.slice(2)],
    backfilled: ['viralWriter'],
  });
  expect((await backfillPhaseMilestones('p', gained.parts, { onDisk })).parts).toBe(gained.parts);

  const plain = [text('a'), call('read_file')];
  expect((await backfillPhaseMilestones('p', plain, { onDisk })).parts).toBe(plain);

  const sessionFingerprints = collectMilestoneFingerprints([
    { id: '1', role: 'assistant', content: '', timestamp: '', parts: gained.parts },
  ]);
  const next = await backfillPhaseMilestones('p', [call('delegate')], { onDisk, sessionFingerprints });
  expect(next.parts.map(({ type }) => type)).toEqual(['tool-call', 'phase-milestone']);
  expect(next.backfilled).toEqual(['researcher', 'viralWriter']);
});

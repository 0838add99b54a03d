// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test } from 'vitest';
import type { SegmentBatchRecord } from '../../../bridge/requests/videos';
import { type BackgroundTask, toVideoQueueItem, type VideoQueueItem } from '../../../common/tasks';
import { installTestBridge } from '../../installTestBridge';
import { renderForTest } from '../../renderForTest';
import { useSettingsStore } from '../../stores';
import { MotionReplicateTool } from './MotionReplicateTool';

/**
 * Shared by the parts and by the merge record, so that both name the same batch.
 */
const place = { batchId: 'b', toolKind: 'motion-replicate', projectId: 'motion-replicate-tool' } as const;
const wish = { videoPath: '/dance.mp4', imagePath: '/face.png', borders: [0, 60, 120], settings: {} };

/**
 * `at` serves as both creation and update time, which lets a replacement part be newer than the
 * one it follows.
 */
function part(id: string, segmentIndex: number, at: number): VideoQueueItem {
  const task = {
    ...{ id, type: 'generate-video', status: 'completed', createdAt: at, updatedAt: at },
    args: { ...place, segmentIndex, segmentTotal: 2, autoMerge: true, wish, label: '动作复刻' },
    result: { paths: [`asset://motion-replicate-tool/videos/${id}.mp4`] },
  };
  return toVideoQueueItem(task as BackgroundTask)!;
}

test('parts are joined once, again when asked after a failure, and again when one is another', async () => {
  let record: SegmentBatchRecord | undefined;
  const tasks = [part('one', 0, 1), part('two', 1, 2)];
  // The merge answer is a function because `record` is assigned later; a plain object would keep
  // the undefined it has now.
  const bridge = installTestBridge({
    'video:getQueue': { success: true, tasks },
    'videoSegment:getBatchMerge': () => ({ success: true, record }),
    'videoSegment:concat': { success: false, error: 'The disk is full' },
  });
  useSettingsStore.setState({ availableModels: [] });
  // Counts requests, failed ones included: the first page asks once, so the retry brings it to 2.
  const joined = () => bridge.asked.filter(([channel]) => channel === 'videoSegment:concat').length;
  let page = await renderForTest(<MotionReplicateTool />);
  expect(page.container.textContent).toContain('The disk is full');

  bridge.answer({
    'videoSegment:concat': () => {
      const latestSegmentTaskIds = tasks.map(({ id }) => id);
      const mergedAssetUrl = 'asset://motion-replicate-tool/videos/batch_b_merged.mp4';
      // Grows with each merge while the url stays the same, which makes it the mark that tells two
      // merges apart.
      const mergedAt = 10 * joined();
      record = { ...place, mergedAssetUrl, mergedAt, latestSegmentTaskIds, segmentTotal: 2, autoMerge: true };
      return { success: true, mergedAssetUrl, mergeMode: 'copy' };
    },
  });
  await page.click(page.button('Merge again'));
  expect(joined()).toBe(2);
  expect(page.container.textContent).not.toContain('The disk is full');
  const film = () => page.container.querySelector('video')?.getAttribute('src');
  const first = film();
  expect(first).toContain('batch_b_merged.mp4');
  await page.close();

  // A fresh page finds the record with the ids of both parts and must not join them again.
  page = await renderForTest(<MotionReplicateTool />);
  expect(joined()).toBe(2);
  // Takes the place of the first part under another id, so the ids in the record no longer match
  // and a third merge is due.
  tasks[0] = part('one-again', 0, 20);
  await act(async () => bridge.send('video:onQueueUpdated', { tasks }));
  expect(joined()).toBe(3);
  // The same file holds another film now.
  expect(film()).toContain('batch_b_merged.mp4');
  // The address has to differ although the file name does not, or the video element would have no
  // reason to load the new content.
  expect(film()).not.toBe(first);
  await page.close();
});

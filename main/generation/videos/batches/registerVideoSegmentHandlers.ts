/*
 * Connects the window's two requests about long films, joining the pieces and looking up an
 * earlier join, to the functions that do the work.
 */
import { IPC_CHANNELS } from '../../../../bridge';
import { answer, registerIpcHandler } from '../../../requests';
import { mergeSegmentBatch, readSegmentBatchRecord } from './mergeSegmentBatch';

export function registerVideoSegmentHandlers(): void {
  const { videoSegment } = IPC_CHANNELS;
  registerIpcHandler(videoSegment.concat, answer('Failed to join the videos', mergeSegmentBatch));
  registerIpcHandler(
    videoSegment.getBatchMerge,
    answer('Failed to read the batch', async ({ batchId }) => {
      const record = await readSegmentBatchRecord(batchId);
      // A batch without a record is still a success; the answer then lacks the field.
      return { success: true as const, ...(record && { record }) };
    }),
  );
}

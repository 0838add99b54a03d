export { DownloadService, type JobRun, type Listener } from './DownloadService';
export { PostDownloadService } from './PostDownloadService';
export {
  type CollectExportRecord,
  downloadRecorded,
  type PostDetails,
  startRecord,
  writeRecords,
} from './recordedPosts';

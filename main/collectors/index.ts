/*
 * Offers the five platforms' downloads to the rest of the program and ends their work together
 * when it closes.
 */
import { recordingsClosed } from '../media';
import { biliDownloadService } from './platforms/bilibili';
import { channelsDownloadService } from './platforms/channels';
import { douyinDownloadService } from './platforms/douyin';
import { ksDownloadService } from './platforms/kuaishou';
import { xhsDownloadService } from './platforms/xhs';

export {
  registerBiliDownloadHandlers,
  registerChannelsDownloadHandlers,
  registerDouyinDownloadHandlers,
  registerKsDownloadHandlers,
  registerXhsDownloadHandlers,
} from './registerCollectorHandlers';
export { runSocialDownload, runXhsDownload } from './runSocialDownload';

/** For the program's end: what is being downloaded is given up, and leaves no pieces. */
export async function stopCollectors(): Promise<void> {
  // Jobs live in their service's own map, so a service left out here would keep its job running.
  const services = [
    xhsDownloadService,
    douyinDownloadService,
    channelsDownloadService,
    ksDownloadService,
    biliDownloadService,
  ];
  // An abort alone is not enough: each job must also end, since its unfinished file is removed on
  // the way out.
  await Promise.all(services.map((service) => service.stop()));
  await recordingsClosed();
}

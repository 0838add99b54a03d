/*
 * Starts a list of posts as a job in the user's folder or a project, and hands both to the
 * subclass's runJob.
 */
import type { CollectJobResult } from '../../../common/collectors';
import { DownloadService, type JobRun, type Listener } from './DownloadService';

/** A platform whose jobs need nothing but their posts. */
export abstract class PostDownloadService<Post> extends DownloadService {
  startUserDirectoryJob(posts: readonly Post[], directory: string, window?: Listener): Promise<string> {
    return this.startInUserDirectory(directory, window, (run) => this.runJob(posts, run), posts.length);
  }

  startProjectJob(
    posts: readonly Post[],
    projectId: string,
    signal?: AbortSignal,
  ): Promise<CollectJobResult> {
    return this.startInProject(projectId, signal, (run) => this.runJob(posts, run), posts.length);
  }

  /**
   * What this throws becomes a failure named "*" in the result, so the job still ends.
   */
  protected abstract runJob(posts: readonly Post[], run: JobRun): Promise<void>;
}

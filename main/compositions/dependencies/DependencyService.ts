/*
 * Tells whether the renderer and FFmpeg can be used, and installs FFmpeg on request. The two
 * checks are independent and run side by side, and each reports a missing program as an
 * unavailable status with its error.
 */
import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { DependencyInstallProgress } from '../../../bridge/events/compositions';
import type { DependencyStatus, InstallAnswer } from '../../../bridge/requests/dependencies';
import { messageOf } from '../../../common/errors';
import { isAppFfmpegPath, verifyFfmpegBinaries } from '../../media';
import { resolveZeravurarusCliPath } from '../commandLine/commandLine';
import { installFfmpeg } from './installFfmpeg';

/** The local programs that rendering needs. What goes wrong is in the answers. */
export class DependencyService {
  async checkAll(): Promise<{ zeravurarus: DependencyStatus; ffmpeg: DependencyStatus }> {
    const [zeravurarus, ffmpeg] = await Promise.all([this.checkZeravurarus(), this.checkFfmpeg()]);
    return { zeravurarus, ffmpeg };
  }

  async checkZeravurarus(): Promise<DependencyStatus> {
    try {
      // The entry script lies in dist, so two steps up from platform/compositor/dist/cli.js is the
      // folder of package.json.
      const description = join(dirname(dirname(resolveZeravurarusCliPath())), 'package.json');
      // A package.json that cannot be read costs only the version, not the availability. One with
      // broken JSON makes the parsing below throw, and the renderer counts as unavailable.
      const text = await readFile(description, 'utf8').catch(() => '{}');
      return { available: true, version: JSON.parse(text).version, bundled: true };
    } catch (error) {
      // Also reached when no entry script is found; the message then lists the places searched.
      return { available: false, bundled: false, error: messageOf(error) };
    }
  }

  async checkFfmpeg(): Promise<DependencyStatus> {
    const { available, ffmpegPath, error } = await verifyFfmpegBinaries();
    return available
      ? { available, bundled: isAppFfmpegPath(ffmpegPath) }
      : { available, bundled: false, error };
  }

  /** Installs FFmpeg, whatever the tool: the renderer comes with the program. */
  install(
    _tool: string,
    onProgress: (progress: DependencyInstallProgress) => void = () => undefined,
  ): Promise<InstallAnswer> {
    return installFfmpeg(onProgress);
  }
}

import type { EventPayload } from '../../../bridge';

// The first step of the introduction looks for the programs that the studio works with.

/** This many quick clicks on the title make every program count as missing, to try the step out. */
export const DEBUG_TAP_COUNT = 5;
export const DEBUG_TAP_WINDOW_MS = 2000;

export type InstallProgress = EventPayload<'dependency:installProgress'>;

/** Shown beside the phase of an installation. */
export const INSTALL_PHASE_ICONS: Record<InstallProgress['phase'], string> = {
  connecting: '🔗',
  downloading: '📦',
  installing: '⚙️',
  finishing: '✅',
};

/** Where to download a program by hand. */
export const MANUAL_DOWNLOAD_LINKS = { FFmpeg: 'https://ffmpeg.org/download.html' } as const;

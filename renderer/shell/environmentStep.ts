import type { EventPayload } from '../../bridge';

// The first step of the introduction looks for the programs that the studio works with.

/** So many clicks on the title, each soon after the one before, show every program as missing, to try the step out. */
export const DEBUG_TAP_COUNT = 5;
export const DEBUG_TAP_WINDOW_MS = 2000;

/** Stands beside the phase of an installation. */
export const INSTALL_PHASE_ICONS: Record<EventPayload<'dependency:installProgress'>['phase'], string> = {
  connecting: '🔗',
  downloading: '📦',
  installing: '⚙️',
  finishing: '✅',
};

/** Where a program is to be had by hand, by its name. */
export const MANUAL_DOWNLOAD_LINKS = { FFmpeg: 'https://ffmpeg.org/download.html' } as const;

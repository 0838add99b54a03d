/** Longest video a breakdown accepts. */
export const VUDEZI_MAX_DURATION_SEC = 1800;
/** Longest video of the create-project wizard; longer ones of the tool window go to the background. */
export const WIZARD_VUDEZI_MAX_DURATION_SEC = 90;
/** Frames per vision request. */
export const VUDEZI_VISION_BATCH_SIZE = 10;
/** FFmpeg's JPEG scale, 2 best to 31 worst. */
export const VUDEZI_FRAME_JPEG_QUALITY = 5;
/** Largest size of a work folder after frame extraction: 500 MiB. */
export const VUDEZI_MAX_WORK_DIR_BYTES = 500 * 1024 * 1024;

export const VUDEZI_BRIEF_FILE_NAME = 'vudezi-brief.json';
/** The report beside the brief in a project. */
export const VUDEZI_REPORT_FILE_NAME = 'vudezi-report.md';

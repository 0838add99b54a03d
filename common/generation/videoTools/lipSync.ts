// A person in a picture speaks a recording.

/** Under which the tool window keeps its films: a project of its own name. */
export const LIP_SYNC_PROJECT_ID = 'lip-sync-tool';
export const LIP_SYNC_TASK_LABEL = '口播视频生成';
/** Of a film for which nobody chose a size. */
export const LIP_SYNC_FRAME = { width: 1080, height: 1920 } as const;

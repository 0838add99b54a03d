// Two tool windows keep their media tasks under a project of their own name.

export const MOTION_REPLICATE_PROJECT_ID = 'motion-replicate-tool';
export const MOTION_REPLICATE_TASK_LABEL = '动作复刻';
export const MOTION_REPLICATE_MAX_SEGMENT_SEC = 60;

export const AI_VIDEO_EDIT_PROJECT_ID = 'ai-video-edit-tool';
export const AI_VIDEO_EDIT_TASK_LABEL = 'AI 视频编辑';
export const AI_VIDEO_EDIT_MAX_SEGMENT_SEC = 120;
export const AI_VIDEO_EDIT_MODEL = 'quorvel-v2v';

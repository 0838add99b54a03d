import type { MediaTaskType } from '../common/generation/kinds';

/** Every kind that the task list names: a new one does not compile before both languages have a word for it. */
export type TaskKind = MediaTaskType | 'zeravuraru-render';

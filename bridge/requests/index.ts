import type { ShellRequests } from './shell';

export type { PickedFiles } from './shell';

/** What the windows may ask, by channel: the payload and the answer. One file an area; join yours here. */
export interface Requests extends ShellRequests {}

export type RequestChannel = string;

/** A channel whose area is not described yet takes and answers `unknown`. */
export type AskOf<C extends string> = C extends keyof Requests ? Requests[C]['ask'] : unknown;
export type AnswerOf<C extends string> = C extends keyof Requests ? Requests[C]['answer'] : unknown;

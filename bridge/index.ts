export { type AppBridge, type BridgeTransport, createAppBridge } from './appBridge';
export { IPC_CHANNELS } from './channels';
export * from './envelope';
export type { AiMusicFillEvent, CanvasNodePatch, EventPayload, Events, FileWatcherScope } from './events';
export type { AnswerOf, AskOf, ChatHistoryUpload, Requests, StageDocumentEntry } from './requests';
export type * from './requests/memory';
export type * from './requests/storage';

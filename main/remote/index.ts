export { GatewayError, isRefusedFor } from './gateway/GatewayError';
export { LONGEST_SILENCE_MS } from './gateway/GatewayRequests';
export { gatewayRoot, gatewayUrl } from './gateway/gatewayRoot';
export { NewApiService, VUDEZI_BATCH_MAX_FRAMES } from './gateway/NewApiService';
export { type Compromise, orderAsTaken } from './gateway/orderAsTaken';
export { PICTURE_SIZE, type PictureOrder } from './gateway/pictures';
export {
  emptyAnswer,
  LARGEST_ORDER_ANSWER,
  NotOrdered,
  OrderUnanswered,
  placeOrder,
  readOrderAnswer,
} from './gateway/placeOrder';
export { quoteReason, readRefusal } from './gateway/readError';
export { type MadeFile, readMadeFile } from './gateway/readMadeFile';
export type { SpeechOrder } from './gateway/speech';
export { FunctionHttpError, formatEdgeFunctionError } from './hosted/functionErrors';
export * from './hosted/HostedCatalog';
export {
  type HostedAnswer,
  HostedClient,
  type HostedError,
  type HostedSession,
  type HostedUser,
  hostedFailure,
  NO_SINGLE_ROW,
  rowsOf,
} from './hosted/HostedClient';
export type { TableQuery } from './hosted/tableQuery';
export { lookupHost } from './lookupHost';
export { AnswerTooLarge, NonsenseAnswer, parseAnswer } from './parseAnswer';
export {
  isSameOrigin,
  NoAnswer,
  type RequestOptions,
  RequestTimeout,
  request,
} from './request';
export { saveBody } from './saveBody';
export { trimTrailingSlashes } from './trimTrailingSlashes';

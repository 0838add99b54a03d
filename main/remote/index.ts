export { GatewayError, readError } from './gateway/GatewayRequests';
export { gatewayRoot } from './gateway/gatewayRoot';
export { NewApiService, VUDEZI_BATCH_MAX_FRAMES } from './gateway/NewApiService';
export { OrderUnanswered, placeOrder, readOrderAnswer } from './gateway/placeOrder';
export { downloadSpeech } from './gateway/speech';
export { FunctionHttpError, formatEdgeFunctionError } from './hosted/functionErrors';
export {
  type HostedAnswer,
  HostedClient,
  type HostedError,
  type HostedSession,
  type HostedUser,
  NO_SINGLE_ROW,
} from './hosted/HostedClient';
export type { TableQuery } from './hosted/tableQuery';
export { lookupHost } from './lookupHost';
export { NonsenseAnswer, parseAnswer } from './parseAnswer';
export {
  isSameOrigin,
  NoAnswer,
  type RequestOptions,
  RequestTimeout,
  request,
} from './request';
export { saveBody } from './saveBody';
export { ignoreServiceOverrides, type ServiceConfig, serviceConfig } from './service-config';
export { trimTrailingSlashes } from './trimTrailingSlashes';

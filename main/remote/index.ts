export { maskSecrets } from '../../common/secrets';
export { AddressRefused, isPrivateAddress } from '../../platform/network';
export { gatewayRoot } from './gateway/gatewayRoot';
export {
  type AsrResult,
  type ImageGenerationRequest,
  type MultimodalChatRequest,
  NewApiService,
  type OnDelta,
  provideAgentInstructions,
  type VideoGenerationOptions,
  type VideoTaskStatus,
  VUDEZI_BATCH_MAX_FRAMES,
} from './gateway/NewApiService';
export {
  type Condition,
  FunctionHttpError,
  FunctionRelayError,
  type HostedAnswer,
  HostedClient,
  type HostedError,
  type HostedSession,
  type HostedUser,
  NO_SINGLE_ROW,
  type TableQuery,
} from './HostedClient';
export { lookupHost } from './lookupHost';
export {
  BodyTooLarge,
  isSameOrigin,
  NoAnswer,
  type RequestOptions,
  RequestTimeout,
  request,
} from './request';
export { saveBody } from './saveBody';
export { ignoreServiceOverrides, type ServiceConfig, serviceConfig } from './service-config';

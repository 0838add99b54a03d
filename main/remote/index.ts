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
export { maskSecrets } from './maskSecrets';
export { AddressRefused, isPrivateAddress } from './publicAddress';
export {
  BodyTooLarge,
  isSameOrigin,
  NoAnswer,
  type RequestOptions,
  RequestTimeout,
  request,
} from './request';
export { ignoreServiceOverrides, type ServiceConfig, serviceConfig } from './service-config';

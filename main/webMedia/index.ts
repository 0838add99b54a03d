export { registerWebMediaHandlers } from './registerWebMediaHandlers';
export { registerWebMediaProtocol } from './registerWebMediaProtocol';
export { followAccountStorage, learnStorageHost } from './webMediaHosts';

// `proxy/ProxyDispatcher` stands apart: the library that it needs would slow down every small process.
export { afterAwake } from './afterAwake';
export { downloadPublic, openPublic } from './downloadPublic';
export { mayLeadInside, noteConnection } from './mayLeadInside';
export { networkVariables } from './proxy/networkVariables';
export { ProxyRefused } from './proxy/ProxyRefused';
export { proxyAgentFor } from './proxy/proxyAgentFor';
export { proxyFor } from './proxy/proxyFor';
export { AddressRefused, isPrivateAddress, lookupPublic } from './publicAddress';

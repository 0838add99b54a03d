export { afterAwake } from './afterAwake';
export { AddressRefused, isPrivateAddress, lookupPublic } from './publicAddress';

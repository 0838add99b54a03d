export { AddressRefused, isPrivateAddress, lookupPublic } from './publicAddress';

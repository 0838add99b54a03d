export { guardInputs, shortenRefusal } from './guardInputs';
export { lacksRoom } from './lacksRoom';

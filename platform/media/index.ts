export { guardInputs, shortenRefusal } from './guardInputs';

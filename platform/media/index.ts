export { guardInputs } from './guardInputs';

export { MARKDOWN_DIALECT } from './dialect';

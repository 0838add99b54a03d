export { MARKDOWN_DIALECT } from './dialect';
export { isMereHeading } from './isMereHeading';

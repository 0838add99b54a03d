export { isMereHeading } from './isMereHeading';

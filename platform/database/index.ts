export { giveBackSpace } from './giveBackSpace';
export * from './openDatabase';

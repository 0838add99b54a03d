export { countChanges } from './countChanges';
export { giveBackSpace } from './giveBackSpace';
export * from './openDatabase';

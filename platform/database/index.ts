export { addMissingColumn } from './addMissingColumn';
export { countChanges } from './countChanges';
export { deleteRows } from './deleteRows';
export { giveBackSpace, sizeWhenRewritten, writeCompactCopy } from './giveBackSpace';
export * from './openDatabase';

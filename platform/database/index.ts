export { addMissingColumn } from './addMissingColumn';
export { countChanges } from './countChanges';
export { deleteRows } from './deleteRows';
export { freeSpace, giveBackSpace, sizeWhenRewritten, writeCompactCopy } from './giveBackSpace';
export * from './openDatabase';

export * from './fieldsThatFit';
export * from './isSame';
export * from './isTooDeep';
export * from './parseJsonWithLocation';
export * from './plainObject';
export * from './textOf';
export * from './truncateToolResult';
export * from './tryParseJson';

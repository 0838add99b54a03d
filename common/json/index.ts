export * from './fieldsThatFit';
export * from './parseJsonWithLocation';
export * from './plainObject';
export * from './textOf';
export * from './truncateToolResult';
export * from './tryParseJson';

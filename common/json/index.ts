export * from './parseJsonWithLocation';
export * from './plainObject';
export * from './truncateToolResult';

export * from './dialogue';
export * from './director';
export * from './kinds';
export * from './music';
export * from './studio';
export * from './videoTools';

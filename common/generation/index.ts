export * from './deliverableScript';
export * from './dialogue';
export * from './director';
export * from './kinds';
export * from './music';
export * from './nodeDocks';
export * from './studio';
export * from './videoTools';

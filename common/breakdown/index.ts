export * from './limits';
export * from './VudeziBrief';

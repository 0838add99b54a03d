export * from './buildSrt';
export * from './groupAsrWords';
export * from './joinWords';

export * from './buildSrt';
export * from './cues';
export * from './groupAsrWords';
export * from './joinWords';

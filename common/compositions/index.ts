export * from './effectPacks';
export * from './exportPath';
export type * from './FilmChange';
export type * from './FilmState';
export * from './findOpenFailure';
export * from './fonts';
export { isUntouchedComposition } from './isUntouchedComposition';
export * from './LintResult';
export * from './nextGeneration';

export * from './effectPacks';
export { DEFAULT_EXPORT_PATH } from './exportPath';
export * from './fonts';
export { isUntouchedComposition } from './isUntouchedComposition';
export * from './LintResult';

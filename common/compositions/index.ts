export * from './fonts';
export * from './LintResult';

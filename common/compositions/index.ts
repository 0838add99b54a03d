export * from './LintResult';

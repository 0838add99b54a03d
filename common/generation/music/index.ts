export * from './aiMusic';

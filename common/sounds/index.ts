export * from './licenses';

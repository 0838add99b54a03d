export { bootstrapRenderer } from './bootstrapRenderer';
export { captureConsole } from './captureConsole';
export { ErrorBoundary } from './ErrorBoundary';
export { followInputDevice } from './followInputDevice';
export { followTheme } from './followTheme';
export { keepFocus } from './keepFocus';
export { RootRouter } from './RootRouter';
export { fetchRooms } from './rooms';
export { getHashRoutePath, isStandaloneWindowPath } from './windowRoutes';

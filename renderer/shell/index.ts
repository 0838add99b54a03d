export { ErrorBoundary } from './ErrorBoundary';
export { installConsoleCapture } from './installConsoleCapture';
export { RootRouter } from './RootRouter';
export { applyThemeMode, onSystemThemeChange, type ThemeSetting } from './theme';
export { getHashRoutePath, isStandaloneWindowPath } from './windowRoutes';

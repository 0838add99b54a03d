export { installConsoleMasking } from './installConsoleMasking';
export {
  type MonitoringEvent,
  type MonitoringSdk,
  provideMonitoringSdk,
  reportMonitoringError,
  sendMonitoringTestError,
  setMonitoringUser,
} from './MonitoringSdk';
export {
  filterMonitoringReport,
  initMonitoring,
  installMonitoringConsoleCapture,
  registerRumHandlers,
} from './startMonitoring';

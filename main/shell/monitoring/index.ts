export { installConsoleMasking } from './installConsoleMasking';
export {
  loadMonitoringSdk,
  type MonitoringEvent,
  type MonitoringSdk,
  provideMonitoringSdk,
  reportMonitoringError,
  sendMonitoringEvent,
  sendMonitoringTestError,
  setMonitoringUser,
} from './MonitoringSdk';
export {
  filterMonitoringReport,
  initMonitoring,
  installMonitoringConsoleCapture,
  registerRumHandlers,
} from './startMonitoring';

/*
 * Tests monitoring from configuration to sending, with a recording service held in memory. Each
 * test starts with a new RecordingSdk and an address to send to. The reporting functions return
 * before anything is sent, so a test awaits settle before it looks at the recorded events. Tests
 * that replace console methods undo their own wrappers first and restore the spy afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { serviceConfig } from '../../service-config';
import {
  filterMonitoringReport,
  initMonitoring,
  installConsoleMasking,
  installMonitoringConsoleCapture,
  type MonitoringEvent,
  type MonitoringSdk,
  provideMonitoringSdk,
  reportMonitoringError,
  sendMonitoringTestError,
  setMonitoringUser,
} from '.';

/**
 * Merges both forms of setConfig into one object, and stores with each event the enable value at
 * the moment of sending, so that a later switch stays out of the record.
 */
class RecordingSdk implements MonitoringSdk {
  config: Record<string, unknown> = {};
  events: (MonitoringEvent & { wasOn: unknown })[] = [];
  setConfig(keyOrConfig: string | object, value?: unknown): void {
    Object.assign(this.config, typeof keyOrConfig === 'string' ? { [keyOrConfig]: value } : keyOrConfig);
  }
  getConfig = () => this.config;
  sendEvent = (event: MonitoringEvent) => void this.events.push({ ...event, wasOn: this.config.enable });
}

let sdk: RecordingSdk;
/**
 * setImmediate fires after the waiting promise callbacks have run, which is enough here because no
 * step waits for real input or output.
 */
const settle = () => new Promise((done) => setImmediate(done));

beforeEach(() => {
  sdk = new RecordingSdk();
  serviceConfig().monitoringEndpoint = 'https://monitoring.example';
  // Providing a loader also forgets the service loaded earlier, so the recorder of the previous
  // test is not used again.
  provideMonitoringSdk(async () => sdk);
});
afterEach(() => {
  serviceConfig().monitoringEndpoint = '';
});

test('the service is configured where monitoring is on, and only there', async () => {
  const build = { appVersion: '1.0.0', beforeReport: filterMonitoringReport };
  await initMonitoring({ enable: false, ...build });
  expect(sdk.config).toEqual({});
  await initMonitoring({ enable: true, ...build });
  expect(sdk.config).toMatchObject({
    enable: true,
    version: '1.0.0',
    beforeReport: filterMonitoringReport,
  });
});

test('what leaves holds no secret', async () => {
  reportMonitoringError(new Error('refused sk-abcdefgh12345678'), {
    token: 'rh-abcdefgh12345678',
    tool: 'asr',
  });
  await settle();
  // The mask keeps the first four and the last four characters of the key.
  expect(sdk.events[0]).toMatchObject({ message: 'refused sk-a...5678', properties: { tool: 'asr' } });
  expect(JSON.stringify(sdk.events)).not.toContain('abcdefgh12345678');
});

test('nothing is sent without an address, and a service that fails to load is tried again', async () => {
  serviceConfig().monitoringEndpoint = '';
  reportMonitoringError('lost');
  await settle();
  serviceConfig().monitoringEndpoint = 'https://monitoring.example';
  // Three reports, one arrival: the first has no address, the second meets the rejected load, and
  // the third loads again because a failed load leaves nothing remembered.
  const load = vi.fn(async () => sdk).mockRejectedValueOnce(new Error('no such package'));
  provideMonitoringSdk(load);
  reportMonitoringError('lost');
  await settle();
  reportMonitoringError('sent');
  await settle();
  expect(sdk.events.map(({ message }) => message)).toEqual(['sent']);
});

test('a service that fails costs the program nothing', async () => {
  const failures: unknown[] = [];
  const hear = (reason: unknown) => void failures.push(reason);
  process.on('unhandledRejection', hear);
  // setMonitoringUser ends in this call. The throw happens inside the promise chain of whenLoaded,
  // whose catch swallows it, so no unhandled rejection may be heard.
  sdk.setConfig = () => {
    throw new Error('broken');
  };
  setMonitoringUser({ id: '1' });
  await settle();
  process.off('unhandledRejection', hear);
  expect(failures).toEqual([]);
});

test('the test error goes out while monitoring is off, and leaves it off', async () => {
  sendMonitoringTestError();
  await settle();
  // enable starts out undefined, which counts as off; wasOn shows that it was true during sending,
  // and the next line that it went back to false.
  expect(sdk.events).toMatchObject([{ wasOn: true, properties: { source: 'settings-test' } }]);
  expect(sdk.config.enable).toBe(false);
});

test('console lines are captured in installed builds, and their copies dropped from reports', async () => {
  // The spy comes before the capture, so the capture takes it for the plain method and passes the
  // lines on to it without printing.
  const write = vi.spyOn(console, 'warn').mockReturnValue();
  // Outside installed builds nothing is wrapped; the function returned for undoing it is called at
  // once and does nothing.
  installMonitoringConsoleCapture(false)();
  const stop = installMonitoringConsoleCapture(true);
  console.warn('disk %s full', 'almost');
  stop();
  console.warn('unheard');
  await settle();
  write.mockRestore();
  expect(sdk.events).toMatchObject([{ name: 'ConsoleWarning', message: 'disk almost full', type: 'warn' }]);

  const own = { name: 'ConsoleError', properties: { source: 'console' } };
  const call = {
    name: 'api',
    properties: { source: 'api', url: 'https://a.example/?key=sk-abcdefgh12345678' },
  };
  // The first stays because its source is console, and the last stays with the key in its address
  // masked. The two between are the service's own copies, known by name or by source, and go.
  const events = [own, { name: 'ConsoleError' }, { source: 'console.error' }, call];
  expect(filterMonitoringReport({ events }).events).toEqual([
    own,
    { name: 'api', properties: { source: 'api', url: 'https://a.example/?key=sk-a...5678' } },
  ]);
});

test('a logged key is masked, however deep it lies', () => {
  const write = vi.spyOn(console, 'info').mockReturnValue();
  const stop = installConsoleMasking();
  console.info('%s asked', 'anna', { request: { headers: { authorization: 'Bearer sk-abcdefgh12345678' } } });
  stop();
  const lines = write.mock.calls.flat();
  write.mockRestore();
  // The s flag lets the pattern run across line breaks, which the formatting of a nested object
  // may put in.
  expect(lines).toEqual([expect.stringMatching(/^anna asked .*Bearer sk-a\.\.\.5678/s)]);
});

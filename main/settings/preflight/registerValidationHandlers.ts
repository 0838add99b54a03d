/*
 * Runs the gateway probes with one key and then fills in what needs a path. The results for test
 * audio and project folder replace entries that the first run has already put into the report, so
 * they must come after it.
 */
import { IPC_CHANNELS, ipcOk } from '../../../bridge';
import { answer, registerIpcHandler } from '../../requests';
import { chooseGatewayKey } from '../chooseGatewayKey';
import { normalizeSettings } from '../settingsFile';
import { PreflightValidationService } from './PreflightValidationService';

/** Tests the settings that the request carries, not the stored ones. */
export function registerValidationHandlers(): void {
  registerIpcHandler(
    IPC_CHANNELS.validation.runPreflight,
    answer('Failed to run validation preflight', async (payload) => {
      const settings = normalizeSettings(payload.settings);
      const { baseUrl = '', asrModel } = settings.newApi;
      // Chosen once for all probes. If this throws, the whole request fails and there is no
      // report.
      const key = await chooseGatewayKey(settings);
      const preflight = new PreflightValidationService();
      const report = await preflight.runAllPreflights(settings, key);
      if (payload.testAudioPath?.trim()) {
        report.services.asr = await preflight.validateAsr(key, baseUrl, payload.testAudioPath, asrModel);
      }
      // Without a folder the report keeps `structureValid: true`, though nothing was checked.
      if (payload.projectDir?.trim()) {
        const { valid, errors } = await preflight.validateProjectStructure(payload.projectDir);
        report.project = { structureValid: valid, errors };
      }
      return ipcOk(report);
    }),
  );
}

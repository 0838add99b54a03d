import { readFileSync } from 'node:fs';
import { messageOf } from '../common/errors';

/**
 * Every address and public key of the services outside, in one place. An empty address means that the
 * service is not set up: its calls fail as if it could not be reached, and the rest of the program goes on.
 */
export interface ServiceConfig {
  /** The model gateway that a fresh settings file names. */
  gatewayBaseUrl: string;
  /** The hosted backend (accounts, tables, functions) and its public anonymous key. */
  hostedBaseUrl: string;
  hostedAnonKey: string;
  /** Default web-search server; `SEARXNG_URL` goes before it. */
  searchBaseUrl: string;
  /** Page-to-text reader; the page's full address is appended. */
  pageReaderBaseUrl: string;
  photosBaseUrl: string;
  gifsBaseUrl: string;
  /** Resolver of share links, asked at its path "/api/fetch_video_profile". */
  linkParserBaseUrl: string;
  /** Ingestion endpoint of crash monitoring. */
  monitoringEndpoint: string;
  /** Hosted exporter of agent spans. */
  spanExporterUrl: string;
  speechModelArchiveUrl: string;
  defaultSkillsUrl: string;
  /** Folder of the MP3 samples of the built-in voices. */
  voiceSamplesBaseUrl: string;
  animationLibraryUrl: string;
  /** Other roots for the chat libraries; empty means their own. */
  botApiRoot: string;
  openPlatformBaseUrl: string;
  /** Where the user's browser is reached. With 0 the studio does without it. */
  browserControlPort: number;
  /** Media hosts of the collectors by platform, in place of their built-in lists. */
  mediaHosts: Record<string, string[]>;
  /**
   * Names that resolve to a loopback address ("127.0.0.1", or "127.0.0.1:8443" to change the port too).
   * They count as public, so that tests can play a foreign host on this machine.
   */
  hosts: Record<string, string>;
}

const buildSettings: ServiceConfig = {
  gatewayBaseUrl: '',
  hostedBaseUrl: '',
  hostedAnonKey: '',
  searchBaseUrl: '',
  pageReaderBaseUrl: '',
  photosBaseUrl: 'https://api.pexels.com/v1/',
  gifsBaseUrl: 'https://api.giphy.com/v1/',
  linkParserBaseUrl: '',
  monitoringEndpoint: '',
  spanExporterUrl: '',
  speechModelArchiveUrl:
    'https://github.com/k2-fsa/sherpa-onnx/releases/download/asr-models/sherpa-onnx-sense-voice-zh-en-ja-ko-yue-int8-2024-07-17.tar.bz2',
  defaultSkillsUrl: '',
  voiceSamplesBaseUrl: '',
  animationLibraryUrl: '',
  botApiRoot: '',
  openPlatformBaseUrl: '',
  browserControlPort: 12307,
  mediaHosts: {},
  hosts: {},
};

let read: { file: string; config: ServiceConfig } | undefined;
let isPackaged = false;

/** Installed builds keep their build settings, whatever the environment says. */
export function ignoreServiceOverrides(packaged: boolean): void {
  isPackaged = packaged;
}

/** The settings in force: those of the build, with what the file named by `TESSALOOM_SERVICES_FILE` replaces. */
export function serviceConfig(): ServiceConfig {
  const file = isPackaged ? '' : (process.env.TESSALOOM_SERVICES_FILE ?? '');
  if (read?.file !== file)
    read = { file, config: { ...buildSettings, ...(file ? readOverrides(file) : {}) } };
  return read.config;
}

/** Whether this build has an account service at all, be it away or not. All that comes through it is left out else. */
export const hasHostedService = (): boolean => serviceConfig().hostedBaseUrl !== '';

function readOverrides(file: string): Partial<ServiceConfig> {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch (error) {
    throw new Error(`TESSALOOM_SERVICES_FILE names a file that cannot be used: ${messageOf(error)}`);
  }
}

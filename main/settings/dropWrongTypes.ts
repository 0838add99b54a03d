/*
 * Runs stored settings through a tree of checks that has the same shape as the settings, and keeps
 * only what has the right type. A check returns the value to keep, or undefined to have it
 * dropped, and record, list and named build larger checks out of smaller ones. Damage stays as
 * local as possible: one wrong field or entry goes and its neighbours stay. Only types are judged,
 * so an unknown theme name passes as long as it is text.
 */
import { isPlainObject } from '../../common/json';
import type {
  AppSettings,
  ConnectorSettings,
  GatewaySettings,
  LocalAsrSettings,
  McpServerConfig,
  ProxyRouteConfig,
  ResolveMcpSettings,
  TtsVoice,
  WebSearchSettings,
} from '../../common/settings';

/** Gives back what may stay of a value; nothing when it is of the wrong type. */
type Check = (value: unknown) => unknown;
/**
 * Record over keyof asks for a check for optional fields too, so a field added to a settings type
 * does not compile until it has one here.
 */
type Fields<Settings> = Record<keyof Settings, Check>;

/**
 * Only undefined means drop; an empty text is kept, as false is by flag.
 */
const text: Check = (value) => (typeof value === 'string' ? value : undefined);
const flag: Check = (value) => (typeof value === 'boolean' ? value : undefined);
/** Digits alone may stand in the file without quotes. */
const key: Check = (value) => (typeof value === 'number' ? value : text(value));
/**
 * Unlike key, this turns a number into text: 123 becomes "123", so a list of ids holds texts only.
 */
const id: Check = (value) => (typeof value === 'number' ? String(value) : text(value));

/** Other fields, such as those of a newer version, stay as they are. */
function record<Settings>(fields: Fields<Settings>, ...required: (keyof Settings & string)[]): Check {
  return (value) => {
    if (!isPlainObject(value)) return undefined;
    // A shallow copy, so that the deletions below do not touch the caller's object.
    const kept = { ...value };
    for (const [name, check] of Object.entries<Check>(fields)) {
      if (!(name in kept)) continue;
      kept[name] = check(kept[name]);
      // Deleted rather than left undefined, because the check for required fields asks only
      // whether the name is there.
      if (kept[name] === undefined) delete kept[name];
    }
    // Runs after the cleaning, so a required field of the wrong type counts as missing: a voice {
    // id: "v", name: 5 } loses its name and is then dropped whole.
    return required.every((name) => name in kept) ? kept : undefined;
  };
}

function list(check: Check): Check {
  // Wrong entries vanish and the rest close up in order: with text, ["a", null, 3] becomes ["a"].
  // Anything but an array is dropped entirely.
  return (value) =>
    Array.isArray(value) ? value.map(check).filter((entry) => entry !== undefined) : undefined;
}

/**
 * For objects whose names are free, such as headers or environment variables: each value is
 * checked and each name kept. With key, { A: "x", B: true } becomes { A: "x" }.
 */
function named(check: Check): Check {
  return (value) =>
    isPlainObject(value)
      ? Object.fromEntries(
          Object.entries(value).flatMap(([name, entry]) => {
            const kept = check(entry);
            // flatMap removes one level of nesting, so the empty array omits the entry and the
            // double brackets leave one pair of name and value.
            return kept === undefined ? [] : [[name, kept]];
          }),
        )
      : undefined;
}

const settings = record<AppSettings>({
  newApi: record<GatewaySettings>({
    baseUrl: text,
    apiKey: key,
    chatModel: text,
    observerModel: text,
    imageModel: text,
    visionModel: text,
    ttsModel: text,
    asrModel: text,
    videoModel: text,
    sfxModel: text,
    voiceCloneModel: text,
    ttsVoices: list(
      record<TtsVoice>({ id: text, name: text, previewUrl: text, category: text }, 'id', 'name'),
    ),
    ownVoices: text,
    musicModel: text,
    ownModels: named(text),
    accountModels: named(text),
  }),
  localAsr: record<LocalAsrSettings>({ enabled: flag, modelPath: text, modelDownloaded: flag }),
  searxng: record<WebSearchSettings>({ source: text, key, baseUrl: text }),
  mcpServers: list(
    record<McpServerConfig>({
      name: text,
      transport: text,
      command: text,
      args: text,
      env: named(key),
      headers: named(key),
      enabled: flag,
      builtin: flag,
    }),
  ),
  proxyRoutes: list(
    record<ProxyRouteConfig>({
      endpoint: text,
      provider: text,
      baseUrl: text,
      apiKey: key,
      model: text,
      enabled: flag,
      extraHeaders: named(key),
    }),
  ),
  outputDir: text,
  projectDir: text,
  defaultResolution: text,
  defaultVoice: text,
  theme: text,
  language: text,
  notifications: record({ enabled: flag }),
  onboardingCompleted: flag,
  observabilityEnabled: flag,
  inspirationAdFilter: record({ enabled: flag, customKeywords: list(text) }),
  resolveMcp: record<ResolveMcpSettings>({
    enabled: flag,
    consentAccepted: flag,
    installRoot: text,
    upstreamVersion: text,
  }),
  connectors: record<ConnectorSettings>({
    feishu: record<ConnectorSettings['feishu']>({
      enabled: flag,
      domain: text,
      appId: text,
      credentialsConfigured: flag,
    }),
    telegram: record<ConnectorSettings['telegram']>({ enabled: flag, credentialsConfigured: flag }),
    push: record<ConnectorSettings['push']>({
      scheduledTaskCompleted: flag,
      mediaTaskCompleted: flag,
      approvalGatePending: flag,
      orchestratorRunFinished: flag,
    }),
    allowlist: record<ConnectorSettings['allowlist']>({ feishu: list(id), telegram: list(id) }),
  }),
  // Their reader knows which values of an agent count.
  agentConfigs: record({}),
  activePersonaId: text,
});

/** The settings without what somebody typed into the file by mistake: a number for an address, a list with a gap. */
export function dropWrongTypes(stored: Partial<AppSettings>): Partial<AppSettings> {
  // Expects a plain object. The cast is needed because a Check returns unknown.
  return settings(stored) as Partial<AppSettings>;
}

import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { SOCIAL_PLATFORM_IDS } from '../../common/collectors';
import type { ServiceConfig } from '../../main/service-config';
import { certificateFile } from './certificate';
import { FeishuDouble } from './connectors/FeishuDouble';
import { TelegramDouble } from './connectors/TelegramDouble';
import { FilesDouble } from './files';
import { GatewayDouble } from './gateway';
import { HostedDouble } from './hosted/HostedDouble';
import type { Double } from './kit';
import { SocialSitesDouble } from './socialSites';
import { GifsDouble, PhotosDouble } from './stock';
import { StorageDouble } from './storage';
import { PagesDouble, SearchDouble } from './web';

export { broadcast } from './broadcast';
export * from './gateway';
export * from './kit';
export { clip, film, picture, silence, tone } from './media';

/** Every service that the program talks to, played on this machine. */
function createServices() {
  const files = new FilesDouble();
  const secureFiles = new FilesDouble({ tls: true });
  const gateway = new GatewayDouble(files);
  const hosted = new HostedDouble(gateway);
  const storage = new StorageDouble();
  hosted.storageCredentials = () => storage.issueCredentials();
  const [photos, gifs] = [new PhotosDouble(files), new GifsDouble(files)];
  hosted.table('media_api_keys').set([
    { provider: 'pexels', api_key: photos.key, enabled: true },
    { provider: 'giphy', api_key: gifs.key, enabled: true },
  ]);
  const [search, pages] = [new SearchDouble(), new PagesDouble()];
  const [telegram, feishu] = [new TelegramDouble(), new FeishuDouble()];
  const socialSites = new SocialSitesDouble();
  return {
    files,
    secureFiles,
    gateway,
    hosted,
    storage,
    photos,
    gifs,
    search,
    pages,
    telegram,
    feishu,
    socialSites,
  };
}

type Services = ReturnType<typeof createServices>;

export type Doubles = Services & {
  /** A fresh home folder whose settings name the gateway stand-in and its key. */
  home: string;
  /** What points the program at the stand-ins, `HOME` included. */
  env: Record<string, string>;
  /** Points this very process at the stand-ins, for tests that call the program's modules. */
  useHere(): void;
  /** Secrets that reached a service they do not belong to; empty when all is well. */
  leaks(): string[];
  /** Ends the services and deletes the home folder. Fails when one was asked something it does not know. */
  stop(): Promise<void>;
};

/** Starts all stand-ins. Each test file has its own set. */
export async function startDoubles(): Promise<Doubles> {
  const services = createServices();
  const running: Double[] = Object.values(services);
  await Promise.all(running.map((service) => service.start()));

  const home = await mkdtemp(join(tmpdir(), 'tessaloom-home-'));
  const servicesFile = join(home, 'services.json');
  await writeFile(servicesFile, JSON.stringify(addresses(services)));
  await mkdir(join(home, '.tessaloom'));
  const settings = {
    newApi: { baseUrl: services.gateway.url, apiKey: services.gateway.key },
    onboardingCompleted: true,
  };
  await writeFile(join(home, '.tessaloom', 'settings.json'), JSON.stringify(settings));

  const env = {
    HOME: home,
    // The same for Windows, which keeps in the other folder what other systems keep there, too.
    USERPROFILE: home,
    APPDATA: join(home, 'AppData/Roaming'),
    TESSALOOM_SERVICES_FILE: servicesFile,
    NEW_API_BASE_URL: services.gateway.url,
    SEARXNG_URL: services.search.url,
    NODE_EXTRA_CA_CERTS: certificateFile,
  };
  return {
    ...services,
    home,
    env,
    useHere: () => void Object.assign(process.env, env),
    leaks: () => findLeaks(running),
    async stop() {
      const ends = await Promise.allSettled(running.map((service) => service.stop()));
      // The program may still be writing there. What it leaves is no failure of the tests.
      await rm(home, { recursive: true, force: true }).catch(() => {});
      for (const end of ends) if (end.status === 'rejected') throw end.reason;
    },
  };
}

function addresses(services: Services): Partial<ServiceConfig> {
  const { gateway, hosted, storage, files, secureFiles, photos, gifs, search, pages } = services;
  const { telegram, feishu, socialSites } = services;
  return {
    gatewayBaseUrl: gateway.url,
    hostedBaseUrl: hosted.url,
    hostedAnonKey: hosted.anonKey,
    searchBaseUrl: search.url,
    pageReaderBaseUrl: `${pages.url}/`,
    // Studios that run side by side would fight for its port.
    browserControlPort: 0,
    linkParserBaseUrl: socialSites.url,
    mediaHosts: Object.fromEntries(SOCIAL_PLATFORM_IDS.map((platform) => [platform, ['media.doubles.test']])),
    photosBaseUrl: `${photos.url}/v1/`,
    gifsBaseUrl: `${gifs.url}/v1/`,
    defaultSkillsUrl: `${hosted.url}/skills/default-skills.zip`,
    botApiRoot: telegram.url,
    openPlatformBaseUrl: feishu.url,
    // The file servers under names that count as public: http://files.doubles.test/…, https://media.doubles.test/…
    hosts: {
      [storage.host]: '127.0.0.1',
      'files.doubles.test': new URL(files.url).host,
      'media.doubles.test': new URL(secureFiles.url).host,
    },
  };
}

function findLeaks(services: Double[]): string[] {
  return services.flatMap((owner) =>
    owner.secrets.flatMap(({ name, value }) =>
      services.flatMap((other) => {
        if (other === owner || other.secrets.some((secret) => secret.value === value)) return [];
        const carriers = other.requests.filter(
          ({ path, query, headers, body }) =>
            JSON.stringify([path, query, headers]).includes(value) || body.includes(value),
        );
        return carriers.map(({ method, path }) => `${name} went to ${other.name}: ${method} ${path}`);
      }),
    ),
  );
}

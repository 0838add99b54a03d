import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ServiceConfig } from '../../main/remote';
import { certificateFile } from './certificate';
import { FilesDouble } from './files';
import { GatewayDouble } from './gateway';
import type { Double } from './kit';

export * from './gateway';
export * from './kit';
export { clip, picture, tone } from './media';

/** Every service that the program talks to, played on this machine. */
function createServices() {
  const files = new FilesDouble();
  const secureFiles = new FilesDouble({ tls: true });
  const gateway = new GatewayDouble(files);
  return { files, secureFiles, gateway };
}

type Services = ReturnType<typeof createServices>;
export type ServiceName = keyof Services;

export type Doubles = Services & {
  /** A fresh home folder whose settings name the gateway stand-in and its key. */
  home: string;
  /** What points the program at the stand-ins, `HOME` included. */
  env: Record<string, string>;
  /** Secrets that reached a service they do not belong to; empty when all is well. */
  leaks(): string[];
  /** Ends the services and deletes the home folder. Fails when one was asked something it does not know. */
  stop(): Promise<void>;
};

/** Starts all stand-ins, or some (the file servers always run: the others hand out their addresses). */
export async function startDoubles(options: { only?: ServiceName[] } = {}): Promise<Doubles> {
  const services = createServices();
  const needed: ServiceName[] = options.only ? ['files', 'secureFiles', ...options.only] : [];
  const running = Object.entries(services).flatMap(([name, service]) =>
    !options.only || needed.includes(name as ServiceName) ? [service as Double] : [],
  );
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

  return {
    ...services,
    home,
    env: {
      HOME: home,
      TESSALOOM_SERVICES_FILE: servicesFile,
      NEW_API_BASE_URL: services.gateway.url,
      NODE_EXTRA_CA_CERTS: certificateFile,
    },
    leaks: () => findLeaks(running),
    async stop() {
      const ends = await Promise.allSettled(running.map((service) => service.stop()));
      await rm(home, { recursive: true, force: true });
      for (const end of ends) if (end.status === 'rejected') throw end.reason;
    },
  };
}

function addresses(services: Services): Partial<ServiceConfig> {
  return { gatewayBaseUrl: services.gateway.url };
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

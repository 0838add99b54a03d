import { rememberSecret } from '../../secrets';

/** Where requests may go first, as a variable of the environment names it. */
export interface NamedProxy {
  /** "HTTPS_PROXY" */
  variable: string;
  /** Without name and password. */
  address: string;
  /** The header that proves who asks. */
  authorization?: string;
}

const VARIABLES = ['https_proxy', 'HTTPS_PROXY', 'http_proxy', 'HTTP_PROXY'] as const;

/** By variable and value, so that an odd one is told once. */
const read = new Map<string, NamedProxy | undefined>();

/** The proxies that the environment names for an address, the first counts. Without an address all of them. */
export function readProxies({ protocol }: { protocol: string } = { protocol: 'https:' }): NamedProxy[] {
  const isSafe = protocol === 'https:' || protocol === 'wss:';
  return VARIABLES.filter((name) => isSafe || /^http_/i.test(name)).flatMap((name) => {
    const value = process.env[name]?.trim();
    if (!value) return [];
    const key = `${name}=${value}`;
    if (!read.has(key)) read.set(key, readProxy(name, value));
    return read.get(key) ?? [];
  });
}

function readProxy(variable: string, value: string): NamedProxy | undefined {
  const address = /^[a-z][a-z\d+.-]*:\/\//i.test(value) ? value : `http://${value}`;
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (!url?.hostname || !/^https?:$/.test(url.protocol)) {
    // Without the value, which may hold a password.
    console.warn(`[network] ${variable} is passed over: it names no HTTP proxy`);
    return undefined;
  }
  const { username, password, origin } = url;
  if (!username && !password) return { variable, address: origin };
  const login = [username, password].map(decode);
  const authorization = `Basic ${Buffer.from(login.join(':')).toString('base64')}`;
  for (const secret of [password, login[1]!, authorization]) rememberSecret(secret);
  return { variable, address: origin, authorization };
}

/** A password may hold a percent sign that stands for itself. */
function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

const ON_THIS_MACHINE = /^(?:localhost|127(?:\.\d+){3}|\[::1\])$/;

export function isOnThisMachine({ address }: NamedProxy): boolean {
  return ON_THIS_MACHINE.test(new URL(address).hostname);
}

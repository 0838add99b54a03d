/*
 * Plays a hosted backend over HTTP: sign-in with renewable sessions, REST tables, functions for
 * signed-in users, and downloads of sounds, skills, feeds and pictures. A login puts an access and
 * a refresh token into two maps that lead to the same user object, and `caller` looks up the
 * access token for whatever needs a user. `rest` and `hostedFunction` wrap their handlers in these
 * checks, while the downloads are plain routes. The catalogs and feeds exist only after `start`,
 * because they contain the server's own address. Keys and tokens made here are also added to
 * `secrets`.
 */
import { randomUUID } from 'node:crypto';
import type { GatewayDouble } from '../gateway';
import { type Answer, Double, type RecordedRequest } from '../kit';
import { paint } from '../production/pictures';
import { effectTable } from './effects';
import { discoverTables, FeedServer, openFeeds, writeFeed } from './feeds';
import { HostedTables } from './HostedTables';
import { skillPackage, skillTable } from './skills';
import { soundFile, soundTables } from './sounds';

interface User {
  id: string;
  email: string;
  password: string;
  name: string;
  /** When it is another than that of the known account. */
  gatewayKey?: string;
}

interface SearchCall {
  search_text: string;
  page_limit: number;
  page_offset: number;
}

/** The hosted backend: accounts, tables and functions that lead to the other stand-ins. */
export class HostedDouble extends Double {
  readonly anonKey = 'anonymous.public-0001.key';
  /** The account that everybody knows; `addUser` opens more. */
  readonly user: User = {
    id: '6f9619ff-8b86-4d01-b42d-00cf4fc964ff',
    email: 'anna@doubles.test',
    password: 'correct horse',
    name: 'Anna',
  };
  /** How long a new session lasts, in seconds. */
  sessionSeconds = 3600;
  /** The gateway key of the account. */
  gatewayKey = 'sk-double-gateway-account-0001';
  /** The gateway of all accounts, when it is another than that of the settings. */
  gatewayUrl: string | undefined;
  /** What "oss-sts" hands out; the storage stand-in fills it in. */
  storageCredentials: () => object = () => ({});

  /** What stands on the web to subscribe to: each at its `url`. */
  publishedFeeds: ReturnType<typeof openFeeds> = [];

  /**
   * Keyed by the user object itself, so an account must be passed as the object that `user` or
   * `addUser` gave.
   */
  private readonly feedServers = new Map<User, FeedServer>();
  /**
   * Holds the same object as `user`, so a changed password shows in both; `user` has to be
   * initialized above this line.
   */
  private readonly users = [this.user];
  private readonly tables = new HostedTables();
  /**
   * `expiresAt` is in seconds since 1970. Entries that ran out stay in the map, and `caller`
   * passes over them.
   */
  private readonly access = new Map<string, { user: User; expiresAt: number }>();
  private readonly refresh = new Map<string, User>();

  constructor(private readonly gateway: GatewayDouble) {
    super('hosted');
    this.controls.table = ({ name, rows }: { name: string; rows: object[] }) =>
      this.table(name).set(rows as Record<string, unknown>[]);
    // The gateway answers 401 to keys it has not been told of, so the account's key is registered
    // before any client can fetch it.
    gateway.addKey(this.gatewayKey);
    this.secrets.push(
      { name: 'gateway key', value: this.gatewayKey },
      { name: 'anonymous key', value: this.anonKey },
    );
    this.route('POST', '/auth/v1/token', (request) => this.newSession(request));
    this.route('PUT', '/auth/v1/user', (request) => this.changeUser(request));
    this.route('POST', '/auth/v1/logout', (request) => this.signOut(request));
    this.rest('GET', '/rest/v1/(\\w+)', (request, name, user) =>
      this.tables.read(name, request, Boolean(user)),
    );
    this.rest('POST', '/rest/v1/(\\w+)', (request, name, user) =>
      this.tables.insert(name, request, Boolean(user)),
    );
    // The parentheses serve `rest`, which hands the first captured group to its handler as the
    // name.
    this.rest('POST', '/rest/v1/rpc/(search_prompts)', (request, _, user) =>
      this.searchPrompts(request, user),
    );
    // Sounds, skills, feeds and pictures go through `route` directly, so they ask for neither key
    // nor session.
    this.route('GET', '/sounds/([\\w-]+)\\.wav', (_, [id]) => {
      const body = soundFile(id!);
      return body ? { headers: { 'content-type': 'audio/wav' }, body } : { status: 404, body: 'Not found' };
    });
    this.route('GET', '/skills/([\\w-]+)\\.zip', (_, [id]) => {
      const body = skillPackage(id!);
      return body
        ? { headers: { 'content-type': 'application/zip' }, body: Buffer.from(body) }
        : { status: 404, body: 'Not found' };
    });
    this.hostedFunction('newapi-credentials', ({ json }, user) => this.gatewayCredentials(json, user));
    this.hostedFunction('newapi-account', (_, user) => ({ json: this.accountUsage(user) }));
    this.hostedFunction('oss-sts', () => ({ json: this.storageCredentials() }));
    // Each account talks to a feed server of its own, so subscriptions are not shared.
    this.hostedFunction('miniflux-proxy', ({ json }, user) => this.feedsOf(user).answer(json as object));
    this.route('GET', '/feeds/([\\w-]+)', (_, [name]) => {
      const feed = this.publishedFeeds.find(({ slug }) => slug === name);
      return feed ? writeFeed(feed) : { status: 404, body: 'Not found' };
    });
    this.route('GET', '/pictures/([^/]+)\\.png', async (_, [scene]) => ({
      headers: { 'content-type': 'image/png' },
      body: await paint(scene!, 640, 360),
    }));
  }

  override async start(): Promise<void> {
    await super.start();
    // Replaces whatever list was there before the start. The addresses built here and below lead
    // back to the routes of this server.
    this.publishedFeeds = openFeeds(this.url);
    const catalogs = {
      ...soundTables(`${this.url}/sounds`),
      ...discoverTables(this.publishedFeeds),
      effect_pack_catalog: effectTable(),
      skill_registry: skillTable(`${this.url}/skills`),
    };
    for (const [name, rows] of Object.entries(catalogs)) this.table(name).set(rows);
  }

  table(name: string): ReturnType<HostedTables['table']> {
    return this.tables.table(name);
  }

  /** The feeds of an account: the known one has subscribed to some, others begin with none. */
  feedsOf(user = this.user): FeedServer {
    // The server is made at the first call and kept. Called before `start`, this would hand it the
    // empty list that `start` then replaces.
    const known = this.feedServers.get(user);
    if (known) return known;
    const server = new FeedServer(this.publishedFeeds, { isEmpty: user !== this.user });
    this.feedServers.set(user, server);
    return server;
  }

  /**
   * The returned object is the one that logins are checked against, so later changes to it, such
   * as a `gatewayKey`, take effect at once.
   */
  addUser(email: string, password: string, name = email): User {
    const user = { id: randomUUID(), email, password, name };
    this.users.push(user);
    return user;
  }

  /** Ends the access tokens given so far before their time; they can be renewed. */
  expireSessions(): void {
    this.access.clear();
  }

  /** Makes the backend refuse every refresh token given so far. */
  revokeSessions(): void {
    // Access tokens go as well, so a client cannot carry on until its token runs out but has to
    // sign in again.
    this.access.clear();
    this.refresh.clear();
  }

  /**
   * Serves both ways to a session: a grant type of "refresh_token" renews one, anything else is
   * checked as email and password.
   */
  private newSession({ json, query }: RecordedRequest): Answer {
    const asked = json as { email?: string; password?: string; refresh_token?: string };
    if (query.grant_type === 'refresh_token') {
      const user = this.refresh.get(asked.refresh_token ?? '');
      // A refresh token works once. The new session brings another, and sending the old one again
      // is refused as not found.
      this.refresh.delete(asked.refresh_token ?? '');
      if (user) return { json: this.session(user) };
      return refuse('refresh_token_not_found', 'Invalid Refresh Token: Refresh Token Not Found');
    }
    const user = this.users.find(
      ({ email, password }) => email === asked.email && password === asked.password,
    );
    if (user) return { json: this.session(user) };
    return refuse('invalid_credentials', 'Invalid login credentials');
  }

  private session(user: User): object {
    const [accessToken, refreshToken] = [`access-${randomUUID()}`, `refresh-${randomUUID()}`];
    // `sessionSeconds` is read here, so changing it affects only sessions made afterwards. At
    // second 1000.7 with 3600 the token ends at 4600.
    const expiresAt = Math.floor(Date.now() / 1000) + this.sessionSeconds;
    this.access.set(accessToken, { user, expiresAt });
    this.refresh.set(refreshToken, user);
    this.secrets.push(
      { name: 'access token', value: accessToken },
      { name: 'refresh token', value: refreshToken },
    );
    return {
      access_token: accessToken,
      refresh_token: refreshToken,
      token_type: 'bearer',
      expires_in: this.sessionSeconds,
      expires_at: expiresAt,
      user: this.shown(user),
    };
  }

  /**
   * Leaves out the password and the gateway key, which must not appear in an answer.
   */
  private shown({ id, email, name }: User): object {
    return { id, email, created_at: '2026-01-02T03:04:05Z', user_metadata: { name, avatar_url: '' } };
  }

  private changeUser(request: RecordedRequest): Answer {
    const user = this.caller(request);
    if (!user) return refuse('bad_jwt', 'invalid JWT', 403);
    // Changes the shared user object: sessions stay valid, and the next login by password needs
    // the new one.
    user.password = (request.json as { password: string }).password;
    return { json: this.shown(user) };
  }

  private signOut(request: RecordedRequest): Answer {
    const user = this.caller(request);
    // Ends renewal for all sessions of the user, not just the calling one; access tokens run on
    // until they expire. Without a valid session no owner matches, and the answer is still 204.
    for (const [token, owner] of this.refresh) if (owner === user) this.refresh.delete(token);
    return { status: 204 };
  }

  /**
   * Gives nothing when the header is absent, the token unknown or its time over, so callers need
   * not tell these cases apart.
   */
  private caller({ headers }: RecordedRequest): User | undefined {
    const session = this.access.get((headers.authorization ?? '').replace('Bearer ', ''));
    return session && session.expiresAt > Date.now() / 1000 ? session.user : undefined;
  }

  /**
   * Two checks in order: the `apikey` header must be the anonymous key, then the bearer must be a
   * live access token or that same key. With the anonymous key the handler runs with an undefined
   * user; an expired token is refused instead of being treated as anonymous.
   */
  private rest(
    method: string,
    path: string,
    handler: (request: RecordedRequest, name: string, user: User | undefined) => Answer,
  ): void {
    this.route(method, path, (request, [name]) => {
      const { apikey, authorization } = request.headers;
      if (apikey !== this.anonKey) return { status: 401, json: { message: 'Invalid API key' } };
      const user = this.caller(request);
      if (!user && authorization !== `Bearer ${this.anonKey}`) {
        return { status: 401, json: { code: 'PGRST303', message: 'JWT expired' } };
      }
      return handler(request, name!, user);
    });
  }

  /**
   * Stricter than `rest`: the anonymous key is not enough, so handlers can count on a user.
   */
  private hostedFunction(name: string, handler: (request: RecordedRequest, user: User) => Answer): void {
    this.route('POST', `/functions/v1/${name}`, (request) => {
      const user = this.caller(request);
      return user ? handler(request, user) : { status: 401, json: { error: 'Unauthorized' } };
    });
  }

  private gatewayCredentials(body: unknown, user: User): Answer {
    if ((body as { action?: string } | undefined)?.action === 'reset') {
      // One key serves every account without a `gatewayKey` of its own, so a reset changes it for
      // all of those.
      this.gatewayKey = `sk-double-gateway-${randomUUID()}`;
      this.gateway.addKey(this.gatewayKey);
      this.secrets.push({ name: 'gateway key', value: this.gatewayKey });
    }
    // Read at each request, so a test can set `gatewayUrl` at any time.
    const baseUrl = this.gatewayUrl ?? this.gateway.url;
    return { json: { apiKey: user.gatewayKey ?? this.gatewayKey, baseUrl } };
  }

  private accountUsage({ email, name }: User): object {
    return {
      user: { username: email.split('@')[0], displayName: name },
      quota: { total: 1000, used: 250, remaining: 750 },
      todayTokens: 20,
      dailyTrend: [{ date: '2026-01-02', tokens: 20, requests: 2 }],
      byModel: [{ model: 'chat-1', percentage: 100 }],
      statsAvailable: true,
    };
  }

  private searchPrompts({ json }: RecordedRequest, user: User | undefined): Answer {
    const { search_text: text, page_limit: limit, page_offset: offset } = json as SearchCall;
    // Anonymous callers find nothing. The comparison minds upper and lower case.
    const found = user
      ? this.table('prompt_gallery').rows.filter(({ title }) => String(title).includes(text))
      : [];
    const categories = this.table('categories').rows;
    // `total_count` is taken before paging: 25 hits with limit 10 and offset 20 give 5 rows that
    // each say 25. A page beyond the end is empty and so carries no total.
    const rows = found.slice(offset, offset + limit).map((row) => ({
      ...row,
      category_name: categories.find(({ id }) => id === row.category_id)?.name ?? null,
      total_count: found.length,
    }));
    return { json: rows };
  }
}

/**
 * The status appears twice, as that of the HTTP answer and as `code` in the body.
 */
function refuse(code: string, message: string, status = 400): Answer {
  return { status, json: { code: status, error_code: code, msg: message } };
}

/*
 * Keeps objects in memory behind an encrypted server that takes uploads and signed reads.
 * issueCredentials hands out a key id with a token and remembers both; put and read pass them to
 * refuse before they touch an object. An upload brings them in headers, a read in its query. Other
 * doubles and tests can also fill the objects map directly, without credentials.
 */
import { randomUUID } from 'node:crypto';
import { type Answer, Double, type RecordedRequest } from './kit';
import { picture } from './media';

interface StoredObject {
  bytes: Buffer;
  type: string;
}

interface StorageCredentials {
  accessKeyId: string;
  accessKeySecret: string;
  securityToken: string;
  expiration: string;
  region: string;
  bucket: string;
  endpoint: string;
}

/** The account's object storage. The library reaches a bucket by a name of its own, below that of the endpoint. */
export class StorageDouble extends Double {
  readonly bucket = 'tessaloom-doubles';
  readonly host = `${this.bucket}.localhost`;
  /** By key. */
  readonly objects = new Map<string, StoredObject>();
  /** How long new credentials last, in minutes. */
  credentialMinutes = 60;

  /**
   * By access key id. Entries stay after they expire, so that an old id is reported as expired and
   * not as unknown.
   */
  private readonly issued = new Map<string, { token: string; expiresAt: number }>();

  constructor() {
    super('storage', { tls: true });
    this.route('PUT', '/.+', (request) => this.put(request));
    this.route('GET', '/.+', (request) => this.read(request));
  }

  /** What the hosted backend hands to the account. */
  issueCredentials(): StorageCredentials {
    const [accessKeyId, accessKeySecret, token] = [`sts-${randomUUID()}`, randomUUID(), randomUUID()];
    // The lifetime is fixed at this moment: 60 minutes add 3,600,000 ms. A later change of
    // credentialMinutes affects only credentials issued after it.
    const expiresAt = Date.now() + this.credentialMinutes * 60_000;
    this.issued.set(accessKeyId, { token, expiresAt });
    this.secrets.push({ name: 'storage secret', value: accessKeySecret });
    return {
      accessKeyId,
      accessKeySecret,
      securityToken: token,
      expiration: new Date(expiresAt).toISOString(),
      region: 'oss-doubles-1',
      bucket: this.bucket,
      endpoint: this.url.replace('127.0.0.1', 'localhost'),
    };
  }

  private put(request: RecordedRequest): Answer {
    // The header has the form "OSS id:signature", and the part up to the colon is the id. Without
    // such a header the id is undefined, which refuse answers as unknown.
    const id = /^OSS ([^:]+):/.exec(request.headers.authorization ?? '')?.[1];
    const refusal = this.refuse(id, request.headers['x-oss-security-token']);
    if (refusal) return refusal;
    const type = request.headers['content-type'] ?? 'application/octet-stream';
    this.objects.set(this.keyOf(request), { bytes: request.body, type });
    return { headers: { 'x-oss-request-id': randomUUID() } };
  }

  private async read(request: RecordedRequest): Promise<Answer> {
    const { OSSAccessKeyId: id, Expires: expires, 'security-token': token } = request.query;
    const refusal = this.refuse(id, token);
    if (refusal) return refusal;
    // Expires is in seconds since 1970 and Date.now() in milliseconds. This limit belongs to the
    // single address and can pass while the credentials are still valid.
    if (Number(expires) * 1000 < Date.now()) return failure(403, 'AccessDenied', 'Request has expired.');
    const object = this.objects.get(this.keyOf(request));
    if (!object) return failure(404, 'NoSuchKey', 'The specified key does not exist.');
    // A drawn picture labelled with the path stands for the film's frame. The lookup comes first,
    // so a snapshot of a missing key is still a 404.
    if (request.query['x-oss-process']?.startsWith('video/snapshot')) {
      const still = await picture('480x270', request.path, 'jpeg');
      return { headers: { 'content-type': 'image/jpeg' }, body: still };
    }
    return { headers: { 'content-type': object.type }, body: object.bytes };
  }

  /**
   * Returns the answer to send, or undefined when the request may go on. A wrong token and an
   * expired one get the same code.
   */
  private refuse(id: string | undefined, token: string | undefined): Answer | undefined {
    const known = this.issued.get(id ?? '');
    if (!known)
      return failure(403, 'InvalidAccessKeyId', 'The OSS Access Key Id you provided does not exist.');
    if (known.token !== token || known.expiresAt < Date.now()) {
      return failure(403, 'SecurityTokenExpired', 'The security token you provided has expired.');
    }
    return undefined;
  }

  /** The bucket stands in the host's name, or first in the path. */
  private keyOf({ path, headers }: RecordedRequest): string {
    // Decoding lets a key with Chinese characters match the plain text it was stored under. Both
    // /shares/a on the bucket's own host and /tessaloom-doubles/shares/a elsewhere give shares/a.
    const key = decodeURIComponent(path.slice(1));
    return headers.host?.startsWith(`${this.bucket}.`) ? key : key.replace(`${this.bucket}/`, '');
  }
}

function failure(status: number, code: string, message: string): Answer {
  const body = `<?xml version="1.0"?><Error><Code>${code}</Code><Message>${message}</Message></Error>`;
  return { status, headers: { 'content-type': 'application/xml' }, body };
}

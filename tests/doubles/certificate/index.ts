import { readFileSync } from 'node:fs';
import { join } from 'node:path';

/** For 127.0.0.1, localhost, the storage's bucket and one-word names below doubles.test. Worth nothing outside the tests. */
export const certificateFile = join(import.meta.dirname, 'certificate.pem');

export const certificate = {
  cert: readFileSync(certificateFile),
  key: readFileSync(join(import.meta.dirname, 'key.pem')),
};

import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

/** For 127.0.0.1, localhost, the storage's bucket and one-word names below doubles.test. Worth nothing outside the tests. */
export const certificateFile = fileURLToPath(new URL('certificate.pem', import.meta.url));

export const certificate = {
  cert: readFileSync(certificateFile),
  key: readFileSync(new URL('key.pem', import.meta.url)),
};

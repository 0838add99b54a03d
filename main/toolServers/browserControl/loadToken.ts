import { randomBytes } from 'node:crypto';
import { chmod, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { writeFileAtomic } from '../../../platform/files';
import { rememberSecret } from '../../../platform/secrets';
import { getAppDir } from '../../folders';

const OWNER_ONLY = 0o600;

/**
 * The token that lets the user's browser and this program in, made once. Should its file be lost while the program
 * runs, the token in use stays: the browser has been given no other.
 */
export async function loadToken(inUse: string): Promise<string> {
  const token = await readOrMake(inUse);
  rememberSecret(token);
  return token;
}

async function readOrMake(inUse: string): Promise<string> {
  const file = join(getAppDir(), 'browser-control-secrets.json');
  try {
    const text = await readFile(file, 'utf8');
    await chmod(file, OWNER_ONLY);
    const { token } = JSON.parse(text);
    if (token && typeof token === 'string') return token;
  } catch {} // missing or damaged: the next one takes its place
  const token = inUse || randomBytes(32).toString('hex');
  await writeFileAtomic(file, JSON.stringify({ token }), { mode: OWNER_ONLY });
  return token;
}

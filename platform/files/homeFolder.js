// Plain JavaScript: the set-up looks for browsers there, before anything is installed.
import { homedir } from 'node:os';

export function homeFolder(environment = process.env, platform = process.platform) {
  return (platform !== 'win32' && environment.HOME) || homedir();
}

export function expandHome(path) {
  return path.replace(/^~(?=[/\\]|$)/, () => homeFolder());
}

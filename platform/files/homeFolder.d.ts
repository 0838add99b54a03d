/**
 * The user's home folder. HOME decides, which is how a test gets one of its own; not on Windows, where some shells set
 * it to a folder of theirs, and everything that lies in the real one would seem gone.
 */
export function homeFolder(environment?: NodeJS.ProcessEnv, platform?: NodeJS.Platform): string;

/** A path as users write it: "~/models". */
export function expandHome(path: string): string;

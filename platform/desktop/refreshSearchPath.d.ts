/**
 * Adds to this process's search path what installers have added to the system's since it started: Windows does not tell
 * programs that run already. Does nothing on other systems, where new programs go into folders that are known.
 */
export function refreshSearchPath(): void;

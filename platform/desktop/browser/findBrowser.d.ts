/** The Chromium-based browser that shows the windows: the one TESSALOOM_BROWSER names, else an installed one. */
export function findBrowser(environment?: NodeJS.ProcessEnv): string;

/** Where browsers are installed, the best place first. */
export function listBrowserPlaces(environment?: NodeJS.ProcessEnv, platform?: NodeJS.Platform): string[];

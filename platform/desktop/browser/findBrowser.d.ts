/** The Chromium-based browser that shows the windows: the one TESSALOOM_BROWSER names, else an installed one. */
export function findBrowser(environment?: NodeJS.ProcessEnv): string;

// Also used by the scripts that run before anything is built.
export const APP_NAME = 'Tessaloom';

export const ENDS_FIRST = `${APP_NAME} is running and ends first. Media under way go on by themselves after the start; an agent's reply that is broken off waits in its talk for "继续".`;

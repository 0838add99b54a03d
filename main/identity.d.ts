/** The program's data folder is called so, too. */
export const APP_NAME: string;

/** For a start that takes the place of a running program. */
export const ENDS_FIRST: string;

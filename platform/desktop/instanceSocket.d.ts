/** How long a start waits for the program that is ending. */
export const PLACE_MS: number;

/** Where a program of this name keeps the settings of its user. */
export function dataFolder(name: string, environment?: NodeJS.ProcessEnv): string;

/** Where the program that holds this data folder listens. */
export function socketPath(folder: string): string;

/**
 * Gives that program the arguments of another start. "leaving": it ends, and its place will be free. Nothing where
 * nobody listens.
 */
export function tellInstance(folder: string, message: string[]): Promise<'taken' | 'leaving' | undefined>;

/** Ends that program and waits for it; calls back when there is one. False when it is still there after long. */
export function endInstance(folder: string, onWaiting: () => void): Promise<boolean>;

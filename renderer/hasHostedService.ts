/**
 * Whether this version has an account service at all, be it away or not. It is known before the first drawing, and what
 * comes through the account alone is left out without it. Where nobody says, there is one.
 */
export const hasHostedService = (): boolean => !globalThis.isWithoutService;

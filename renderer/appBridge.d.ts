import type { AppBridge } from '../bridge';

declare global {
  /** Placed on the page by the shell before its scripts run; absent when the page stands in a plain browser. */
  var appBridge: AppBridge;
  /** Placed beside it: `hasHostedService` reads it. */
  var isWithoutService: boolean | undefined;
}

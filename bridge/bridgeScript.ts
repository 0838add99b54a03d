import { createAppBridge } from './appBridge';
import type { BridgeTransport } from './members';

/** Handed in by the shell, which runs this script before the page's own. */
declare const desktop: BridgeTransport;
/** Written before this script by the program, which knows its settings. */
declare const isWithoutService: boolean;

Object.defineProperty(window, 'appBridge', { value: createAppBridge(desktop), enumerable: true });
Object.defineProperty(window, 'isWithoutService', { value: isWithoutService, enumerable: true });

import { createAppBridge } from './appBridge';
import type { BridgeTransport } from './members';

/** Handed in by the shell, which runs this script before the page's own. */
declare const desktop: BridgeTransport;

Object.defineProperty(window, 'appBridge', { value: createAppBridge(desktop), enumerable: true });

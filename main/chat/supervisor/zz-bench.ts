/*
 * Waits for the imported bench, then ends the process with code 0.
 */
import { bench } from './supervisor.bench';
await bench();
process.exit(0);

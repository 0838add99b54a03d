import { DEFAULT_PORT } from '../protocol';
import { startServer } from './startServer';

const { MCP_PORT, BROWSER_MCP_TOKEN: token, BROWSER_MCP_CHOICE_FILE: choiceFile } = process.env;
if (!token) throw new Error('BROWSER_MCP_TOKEN is missing: without it nobody could be let in.');

// Nobody is left to stop it when the studio was killed: then its end of this pipe closes.
process.stdin.on('end', () => process.exit()).resume();

const port = Number(MCP_PORT) || DEFAULT_PORT;
await startServer({ port, token, choiceFile });
console.log(`Listening on 127.0.0.1:${port}`);

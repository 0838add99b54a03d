/*
 * Answers three requests: one reads a script out of a saved chat, the other two turn a script that
 * the caller sends into a PDF or a deck in the project's assets. Both of these run through
 * `writeDeliverable`, which validates the script, settles the path, builds the bytes and writes
 * them. Steps that fail throw, and `answer` makes the reply of it.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { prettifyError } from 'zod';
import { type AnswerOf, type AskOf, IPC_CHANNELS, ipcOk } from '../../../bridge';
import { type DeliverableScript, deliverableScriptSchema } from '../../../common/generation';
import { writeFileAtomic } from '../../../platform/files';
import { getAppDir } from '../../folders';
import {
  assertSafePathSegment,
  assertSafeProjectId,
  getProjectDir,
  resolveInWorkspace,
} from '../../projects';
import { answer, registerIpcHandler } from '../../requests';
import { makePdf } from './makePdf';
import { makePptx } from './makePptx';
import { parseScript } from './parseScript';

/**
 * Shared by the PDF handler, so both channels must keep the same request and answer.
 */
type Ask = AskOf<'generator:ppt'>;
type Answer = AnswerOf<'generator:ppt'>;

/** Slide decks and handouts of the script that a project's chat has come to. */
export function registerGeneratorHandlers(): void {
  const { script, ppt, pdf } = IPC_CHANNELS.generator;
  registerIpcHandler(script, answer('Failed to parse script from chat history', readScript));
  registerIpcHandler(ppt, answer('Failed to generate PPT', generatePpt));
  registerIpcHandler(pdf, answer('Failed to generate PDF', generatePdf));
}

/** From the file in which older versions kept a project's chat. */
async function readScript({ projectId }: AskOf<'generator:script'>): Promise<AnswerOf<'generator:script'>> {
  // Has to come before the id becomes part of a file name.
  checkProjectId(projectId);
  const history = JSON.parse(await readFile(join(getAppDir(), 'chats', `${projectId}.json`), 'utf8'));
  // The optional chaining covers a file that holds just `null`.
  if (!Array.isArray(history?.messages)) throw new Error('The chat history holds no messages');
  return ipcOk(parseScript(history.messages));
}

async function generatePpt(ask: Ask): Promise<Answer> {
  // The output path decides the orientation. It contains the title in lower case, so a title with
  // "vertical" in it gives a portrait deck.
  return writeDeliverable(ask, 'pptx', (script, path) =>
    makePptx(script, /9x16|portrait|vertical/i.test(path)),
  );
}

async function generatePdf(ask: Ask): Promise<Answer> {
  return writeDeliverable(ask, 'pdf', makePdf);
}

async function writeDeliverable(
  { projectId, script }: Ask,
  extension: string,
  make: (script: DeliverableScript, path: string) => Promise<Uint8Array>,
): Promise<Answer> {
  const { data, error } = deliverableScriptSchema.safeParse(script);
  if (error) throw new Error(prettifyError(error));
  // Settled before the bytes are made: a bad id fails before the slow work, and `make` is given
  // the path.
  const path = outputPath(projectId, data.title, extension);
  // `make` finishes before writing starts, so a failure in it leaves no file behind.
  await writeFileAtomic(path, await make(data, path));
  return ipcOk({ path });
}

function outputPath(projectId: string, title: string, extension: string): string {
  checkProjectId(projectId);
  // "Spring Sale 2025!" becomes "spring-sale-2025". Each run of other characters turns into one
  // hyphen, so at most one is left to cut at either end. A title wholly in Chinese leaves nothing,
  // and the fixed name below steps in.
  const safeTitle = title
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  const name = `${safeTitle || 'tessaloom-export'}-${Date.now()}.${extension}`;
  return resolveInWorkspace(getProjectDir(projectId), 'assets', name);
}

/** The chats lie beside each other: there, an id that names a folder within a folder means another file. */
function checkProjectId(projectId: string): void {
  assertSafeProjectId(projectId);
  assertSafePathSegment(projectId, `projectId: ${projectId}`);
}

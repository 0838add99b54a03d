import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { putInPlace, renameWhenFree } from '../../platform/files';
import { checkMedium, type Medium, NotAMedium } from '../media';
import { OrderUnanswered } from '../remote';
import { isLostAnswer, type TaskRunContext } from '../tasks';
import { fetchMade } from './gateway/gatewayJobs';

/** What a service makes at once comes with its answer, or lies at an address. */
export type MadeFile = { url: string } | { bytes: Uint8Array };

/** Files that came with an answer and found no room on the disk: paid for, so a retry looks here first. */
const kept = new Map<string, Uint8Array>();
const MOST_KEPT = 20;
const FETCH_RETRIES = 3;

/**
 * Orders a file and puts it at `file`. The order goes out once for a task; what follows it, the fetching and
 * writing, can fail and be tried again without another one. An earlier file gives way only to a good one.
 */
export async function orderFile(
  { order, signal }: Pick<TaskRunContext, 'order' | 'signal'>,
  wanted: {
    /** Begins the error texts: "Image". */
    kind: string;
    file: string;
    medium: Medium;
    send(): Promise<MadeFile>;
  },
): Promise<void> {
  const write = (fill: (temporary: string) => Promise<void>) =>
    putInPlace(wanted.file, async (temporary) => {
      await fill(temporary);
      await checkMedium(temporary, wanted.medium);
      // Whoever cancelled does not want the file either.
      signal.throwIfAborted();
    });

  const made = await order(
    async () => {
      const answer = await wanted.send();
      if ('url' in answer) return { url: answer.url };
      try {
        // A part of the order, so that quitting waits for it: these bytes exist nowhere else.
        await write((temporary) => writeFile(temporary, answer.bytes));
        return { file: wanted.file };
      } catch (error) {
        // Worth nothing, however often it is looked at.
        if (error instanceof NotAMedium) {
          throw new OrderUnanswered(`${wanted.kind} generation returned no usable file`, { cause: error });
        }
        const id = randomUUID();
        kept.set(id, answer.bytes);
        for (const oldest of [...kept.keys()].slice(0, -MOST_KEPT)) kept.delete(oldest);
        return { kept: id };
      }
    },
    // What was kept is gone with the program that kept it.
    ({ url, file, kept: id }) => !!url || existsSync(String(file)) || kept.has(String(id)),
  );
  const { url, file, kept: id } = made as Record<string, string | undefined>;
  if (url) return write((temporary) => fetchPatiently({ kind: wanted.kind, url, file: temporary, signal }));
  if (id) {
    await write((temporary) => writeFile(temporary, kept.get(id)!));
    kept.delete(id);
  } else if (file && file !== wanted.file) {
    // Without a node the file has another name each time.
    await renameWhenFree(file, wanted.file);
  }
}

/** A server that is busy for a moment need not trouble the user. */
async function fetchPatiently(made: Parameters<typeof fetchMade>[0]): Promise<void> {
  for (let retries = 0; ; retries++) {
    try {
      return await fetchMade(made);
    } catch (error) {
      if (retries === FETCH_RETRIES || !isLostAnswer(error)) throw error;
      await sleep(1000 * 2 ** retries, undefined, { signal: made.signal });
    }
  }
}

import { randomUUID } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import { textOf } from '../../common/json';
import { putInPlace } from '../../platform/files';
import { checkMedium, type Medium, NotAMedium } from '../media';
import { OrderUnanswered } from '../remote';
import type { TaskRunContext } from '../tasks';

/** What a service makes at once comes with its answer, or lies at an address. */
export type MadeFile = { url: string } | { bytes: Uint8Array };

/** Files that came with an answer and found no room on the disk: paid for, so a retry looks here first. */
const kept = new Map<string, Uint8Array>();
const MOST_KEPT = 20;

/**
 * Orders a file and puts it at `file`. The order goes out once for a task; what follows it, the fetching and
 * writing, can fail and be tried again without another one. An earlier file gives way only to a good one.
 */
export async function orderFile(
  { order, signal }: TaskRunContext,
  wanted: {
    file: string;
    medium: Medium;
    send(): Promise<MadeFile>;
    /** Writes what lies at the address to a file. */
    fetch(url: string, temporary: string): Promise<void>;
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
        return { isInPlace: true };
      } catch (error) {
        // Worth nothing, however often it is looked at.
        if (error instanceof NotAMedium) throw new OrderUnanswered(error.message, { cause: error });
        const id = randomUUID();
        kept.set(id, answer.bytes);
        for (const oldest of [...kept.keys()].slice(0, -MOST_KEPT)) kept.delete(oldest);
        return { kept: id };
      }
    },
    // What was kept is gone with the program that kept it.
    ({ kept: id }) => id === undefined || kept.has(String(id)),
  );
  if (made.isInPlace) return;
  const url = textOf(made.url);
  if (url) return write((temporary) => wanted.fetch(url, temporary));
  const id = String(made.kept);
  await write((temporary) => writeFile(temporary, kept.get(id)!));
  kept.delete(id);
}

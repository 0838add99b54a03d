import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { putInPlace, renameWhenFree, requireRoom } from '../../platform/files';
import { checkMedium, type Medium, NotAMedium } from '../media';
import { type MadeFile, OrderUnanswered } from '../remote';
import { isLostAnswer, ServiceLocked, type TaskRunContext } from '../tasks';
import { fetchMade } from './gateway/gatewayJobs';
import type { GatewayOfOrder } from './gateway/gatewayOfOrder';
import { notesOf, type OrderNotes } from './gateway/orderNotes';

/** Files that came with an answer and found no room on the disk: paid for, so a retry looks here first. */
const kept = new Map<string, Uint8Array>();
const MOST_KEPT = 20;
/** More than any of them takes. */
const ROOM = 32 * 2 ** 20;
const FETCH_RETRIES = 3;
const PAUSE_WHILE_LOCKED_MS = 5000;

/**
 * Orders a file and puts it at `file`. The order goes out once for a task; what follows it, the fetching and
 * writing, can fail and be tried again without another one. An earlier file gives way only to a good one. Answers what the
 * order says of itself.
 */
export async function orderFile(
  { order, signal, wait }: Pick<TaskRunContext, 'order' | 'signal'> & Partial<Pick<TaskRunContext, 'wait'>>,
  wanted: {
    /** Begins the error texts: "Image". */
    kind: string;
    file: string;
    medium: Medium;
    /** The answer of `orderAtGateway`. */
    send(): Promise<MadeFile & { gateway: GatewayOfOrder } & OrderNotes>;
  },
): Promise<OrderNotes> {
  const write = (fill: (temporary: string) => Promise<void>) =>
    putInPlace(wanted.file, async (temporary) => {
      await fill(temporary);
      await checkMedium(temporary, wanted.medium);
      // Whoever cancelled does not want the file either.
      signal.throwIfAborted();
    });

  const made = await order(
    async () => {
      // Better not ordered than paid for and lost with the program.
      await requireRoom(dirname(wanted.file), ROOM);
      const answer = await wanted.send();
      const notes = notesOf(answer);
      if ('url' in answer) return { url: answer.url, gateway: answer.gateway, ...notes };
      try {
        // A part of the order, so that quitting waits for it: these bytes exist nowhere else.
        await write((temporary) => writeFile(temporary, answer.bytes));
        return { file: wanted.file, ...notes };
      } catch (error) {
        // Worth nothing, however often it is looked at.
        if (error instanceof NotAMedium) {
          throw new OrderUnanswered(`${wanted.kind} generation returned no usable file`, { cause: error });
        }
        const id = randomUUID();
        kept.set(id, answer.bytes);
        for (const oldest of [...kept.keys()].slice(0, -MOST_KEPT)) kept.delete(oldest);
        return { kept: id, ...notes };
      }
    },
    // What was kept is gone with the program that kept it.
    ({ url, file, kept: id }) => !!url || existsSync(String(file)) || kept.has(String(id)),
  );
  const { gateway } = made as { gateway?: GatewayOfOrder };
  const { url, file, kept: id } = made as Record<string, string | undefined>;
  if (url) {
    const { kind, medium } = wanted;
    await write((temporary) => fetchPatiently({ kind, medium, url, gateway, file: temporary, signal }, wait));
  } else if (id) {
    await write((temporary) => writeFile(temporary, kept.get(id)!));
    kept.delete(id);
  } else if (file && file !== wanted.file) {
    // Without a node the file has another name each time.
    await renameWhenFree(file, wanted.file);
  }
  return notesOf(made);
}

/**
 * A server that is busy for a moment, or has the file only in a moment, need not trouble the user: whatever is made from it
 * would be made without it. A task also waits for a gateway that it cannot ask.
 */
async function fetchPatiently(
  made: Parameters<typeof fetchMade>[0],
  wait?: TaskRunContext['wait'],
): Promise<void> {
  for (let retries = 0; ; retries++) {
    try {
      await fetchMade(made);
      wait?.();
      return;
    } catch (error) {
      if (wait && error instanceof ServiceLocked) {
        wait(error);
        retries = 0;
        await sleep(PAUSE_WHILE_LOCKED_MS, undefined, { signal: made.signal });
        continue;
      }
      const mayPass = isLostAnswer(error) || (error as { status?: unknown }).status === 404;
      if (retries === FETCH_RETRIES || !mayPass) throw error;
      await sleep(1000 * 2 ** retries, undefined, { signal: made.signal });
    }
  }
}

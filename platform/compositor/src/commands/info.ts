/*
 * Reads the page of the current folder and prints its composition, clips and media as JSON. A page
 * that cannot be read, or has no root element, becomes the `problem` field, and the rest is still
 * printed. Each medium is resolved to a place and, when that is a file, probed for its length.
 */
import { readPageFacts } from '../composition/readPageFacts';
import { resolveAddress } from '../composition/resolveAddress';
import { openWorkspace } from '../composition/Workspace';
import { messageOf } from '../Problem';
import { probeMedia } from '../probeMedia';
import { readArguments } from '../readArguments';
import { readVersion } from '../version';

/** Says what the workspace holds; a folder without a film is no failure. */
export async function run(args: string[]): Promise<number> {
  readArguments(args, { json: { type: 'boolean' } });
  const workspace = openWorkspace(process.cwd());
  // The second handler receives only failures of the reading itself, so both outcomes end in the
  // same shape and the code below needs no `try`.
  const { composition, problem } = await readPageFacts(workspace).then(
    ({ composition }) => ({ composition, problem: composition ? undefined : 'The page has no root element' }),
    (error) => ({ composition: undefined, problem: messageOf(error) }),
  );
  const media = await Promise.all(
    (composition?.media ?? []).map(async ({ kind, address, element, span }) => {
      const place = resolveAddress(workspace, address);
      // A file that cannot be probed still appears in the list, only without a length.
      const facts = place.kind === 'file' ? await probeMedia(place.file).catch(() => undefined) : undefined;
      return {
        kind,
        id: element.attributes.id,
        address,
        exists: place.kind === 'remote' ? undefined : place.kind === 'file',
        length: facts?.duration,
        start: span.start,
        end: span.end,
      };
    }),
  );
  // `JSON.stringify` leaves out fields that are undefined: a remote medium has no `exists`, and a
  // good page no `problem`. A clip without `data-duration` gives NaN, which is written as null.
  const info = {
    version: readVersion(),
    workspace: workspace.root,
    problem,
    composition: composition && {
      id: composition.id,
      width: composition.width,
      height: composition.height,
      start: composition.start,
      duration: composition.duration,
      clips: composition.clips.map(({ attributes }) => ({
        id: attributes.id,
        start: Number(attributes['data-start']),
        duration: Number(attributes['data-duration']),
        track: Number(attributes['data-track-index']),
      })),
      media,
    },
  };
  // People read it well enough; the flag only promises that it stays JSON.
  process.stdout.write(`${JSON.stringify(info, null, 2)}\n`);
  return 0;
}

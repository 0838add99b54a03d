import type { RuntimeSettings } from '../page/RuntimeSettings';
import { type Composition, readComposition } from './Composition';
import { unnamedFamilies } from './fonts';
import { readCode } from './readCode';
import { readPage } from './readPage';
import type { Workspace } from './Workspace';

/** The page of a workspace, and what its text tells of the film. */
export interface PageFacts
  extends Pick<RuntimeSettings, 'usesGsap' | 'usesStyleAnimations' | 'unnamedFamilies'> {
  text: string;
  composition?: Composition;
  /** Whether a script speaks of volumes: they may then change during the film. */
  movesVolumes: boolean;
}

export async function readPageFacts(workspace: Workspace): Promise<PageFacts> {
  const text = await readPage(workspace);
  const code = await readCode(workspace, text);
  return {
    text,
    composition: readComposition(text),
    usesGsap: code.scripts.some((script) => /\bgsap\b/i.test(script)),
    usesStyleAnimations: [text, ...code.styles, ...code.scripts].some((part) =>
      /transition|animation|\.animate\(/i.test(part),
    ),
    unnamedFamilies: unnamedFamilies(text, code),
    movesVolumes: code.scripts.some((script) => /\bvolume\b/.test(script)),
  };
}

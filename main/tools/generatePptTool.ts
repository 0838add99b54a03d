/*
 * Turns a title and a list of sections into a .pptx file in a project's folder. Both the project's
 * slug and the title go through toFileName before they become parts of a path, and the whole deck
 * is built before a place for it is sought. Errors from the guard, the builder or the writing come
 * back as an answer with success false, not as a throw.
 */
import { dirname, join } from 'node:path';
import { z } from 'zod';
import { messageOf } from '../../common/errors';
import { fitForWindows } from '../../common/paths';
import { type AgentTool, defineTool } from '../../platform/agents';
import { putBesideOthers, writeFileAtomic } from '../../platform/files';
import { getProjectDir } from '../projects';
import { resolveToolOutput } from './context/guardPath';
import { buildDeck } from './slides/buildDeck';
import { TOOL_IDS } from './toolIds';

const LONGEST_NAME = 80;

export function createGeneratePptTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.generatePpt,
    description: [
      'Create a professional, editable .pptx slide deck from a script outline. It adds a cover with the title by itself: ten slides are nine sections.',
      'Design rules: use a topic-specific Berry & Cream palette, Georgia/Calibri typography, varied layouts, strong dark/light contrast, generous 0.5 inch margins, and visual motifs on every slide.',
      'The user puts pictures in by hand.',
    ].join(' '),
    requireApproval: true,
    inputSchema: z.object({
      projectId: z.string().min(1).describe('Project slug under ~/.tessaloom/projects/{slug}'),
      title: z.string().min(1).describe('Presentation title'),
      sections: z
        .array(
          z.object({
            title: z.string().default(''),
            slideContent: z.array(z.string()).default([]).describe('Bullets; the first four are shown'),
            narration: z
              .string()
              .default('')
              .describe('What is said to the slide: goes into its notes as a whole'),
          }),
        )
        .min(1)
        .describe('The slides behind the cover, with narration and bullets'),
    }),
    async execute({ projectId, title, sections }) {
      const [folder, name] = [toFileName(projectId, 'project'), `${toFileName(title, 'presentation')}.pptx`];
      // Worked out ahead of the attempt, so that a failure can still name the file that was meant.
      const filePath = join(getProjectDir(folder), name);
      try {
        const file = resolveToolOutput(folder, name, TOOL_IDS.generatePpt);
        const deck = await buildDeck(title, sections);
        // The user may have corrected an earlier one by hand.
        const made = await putBesideOthers(dirname(file), name, (target) => writeFileAtomic(target, deck));
        // The path is the one really written, which may differ from filePath: a second deck named
        // Tea becomes "Tea (2).pptx". The cover counts too, so ten sections give 11 slides.
        return { success: true, filePath: made, slideCount: sections.length + 1 };
      } catch (error) {
        return { success: false, filePath, slideCount: 0, message: messageOf(error) };
      }
    },
  });
}

/** The name as one entry of a folder, on every system. */
function toFileName(name: string, fallback: string): string {
  // Spreading splits by code points, so the cut at 80 halves no surrogate pair. "Tea / Milk: a
  // story" becomes "Tea - Milk- a story"; where nothing is left of a name, the fallback stands in.
  const safe = [...name.replace(/[<>:"/\\|?*\p{Cc}]/gu, '-').trim()].slice(0, LONGEST_NAME).join('');
  return fitForWindows(safe) || fallback;
}

/*
 * Lets an agent find a skill by keywords, load its instructions and then read single files of it,
 * each step taking an id or name that the one before gave. The request's context goes along with
 * each lookup, since the workspace uses it to add the skills of the opened project. Load and read
 * share one lookup, which turns a missing skill or a thrown error into an answer that the agent
 * can read.
 */
import { readdir } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { z } from 'zod';
import { messageOf } from '../../errors';
import { readRegularFile, resolveInside } from '../../files';
import type { RequestContext } from '../context';
import { SKILL_TOOL_IDS } from '../names';
import { defineTool } from '../tool';
import type { InputProcessor } from '../types/runs';
import type { Skill, Workspace } from '../types/workspace';
import { LONGEST_SKILL_FILE } from './readSkills';

/**
 * Bounds what one load puts before the agent; files past it stay readable by their path.
 */
const MOST_FILES = 200;

/** Gives an agent the three skill tools over its workspace. */
export function skillSearch(c: { workspace: Workspace; limit: number; minScore: number }): InputProcessor {
  const { skills } = c.workspace;

  const search = defineTool({
    id: SKILL_TOOL_IDS.search,
    description: 'Search the installed skills, instructions for special kinds of work, by keywords.',
    inputSchema: z.object({ query: z.string().min(1).describe('What the skill should help with') }),
    async execute({ query }, { requestContext }) {
      const hits = await skills.search(query, c.limit, requestContext);
      // The limit was applied before this, so weak hits take up places and fewer than the limit
      // may remain. The scores end here and the agent does not see them.
      const results = hits.filter((hit) => hit.score >= c.minScore);
      return {
        success: true,
        results: results.map(({ id, name, description }) => ({ id, name, description })),
      };
    },
  });

  const load = defineTool({
    id: SKILL_TOOL_IDS.load,
    description: 'Load the instructions of a skill.',
    inputSchema: z.object({ name: z.string().min(1).describe('Id or name of the skill') }),
    execute: async ({ name }, { requestContext }) =>
      withSkill(name, requestContext, async ({ folder, content }) => ({
        success: true,
        content,
        files: await listFiles(folder),
      })),
  });

  const read = defineTool({
    id: SKILL_TOOL_IDS.read,
    description: 'Read a file of a skill, such as a reference or a script.',
    inputSchema: z.object({
      name: z.string().min(1).describe('Id or name of the skill'),
      path: z.string().min(1).describe('Path of the file within the skill'),
    }),
    execute: async ({ name, path }, { requestContext }) =>
      withSkill(name, requestContext, async ({ folder }) => ({
        success: true,
        content: await readSkillFile(folder, path),
      })),
  });

  /** Answers a record in any case: skill texts are full of words that would pass for a failure. */
  async function withSkill<Result>(
    name: string,
    requestContext: RequestContext,
    work: (skill: Skill) => Promise<Result>,
  ): Promise<Result | { success: false; error: string }> {
    try {
      const skill = await skills.get(name, requestContext);
      // Without the await, a rejection of the work would leave the function past the catch below.
      return skill ? await work(skill) : { success: false, error: `There is no skill named "${name}".` };
    } catch (error) {
      return { success: false, error: messageOf(error) };
    }
  }

  const tools = { [search.id]: search, [load.id]: load, [read.id]: read };
  return { id: 'skill-search', prepare: async () => ({ tools }) };
}

async function readSkillFile(folder: string, path: string): Promise<string> {
  // The path comes from the agent, so it is resolved against the skill's folder before anything is
  // opened.
  const file = resolveInside(folder, path);
  if (!file) throw new Error(`"${path}" lies outside the skill.`);
  const content = await readRegularFile(file, LONGEST_SKILL_FILE);
  // A zero byte marks a binary file, which would be noise once decoded as UTF-8.
  if (content.includes(0)) throw new Error(`"${path}" is no text file.`);
  return content.toString('utf8');
}

async function listFiles(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  // Links are left out, as an entry for a link is no file here. Sorting comes before the cut, so
  // that a large skill shows the same files each time, with forward slashes on every system, as in
  // "references/actions.md".
  return entries
    .filter((entry) => entry.isFile() && !entry.name.startsWith('.'))
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).split(sep).join('/'))
    .sort()
    .slice(0, MOST_FILES);
}

import { isAbsolute, join } from 'node:path';
import { resolveInside } from '../../files';
import type { RequestContext } from '../context';
import { WORKSPACE_TOOL_PREFIX } from '../names';
import type { ToolMap } from '../types/tools';
import type { Skill, Workspace, WorkspaceFiles } from '../types/workspace';
import { MANIFEST, readSkills } from './readSkills';
import { type SearchRules, SkillIndex } from './SkillIndex';

/**
 * The skills and file tools that an agent works with. `skillLocations` go from the weakest to the strongest on equal
 * ids; a relative one lies in the project of the request. `switchedOff` names file tools by their operation or id.
 */
export function createWorkspace(c: {
  filesystem(requestContext: RequestContext): Promise<WorkspaceFiles>;
  skillLocations: string[];
  search: SearchRules;
  fileTools: ToolMap;
  switchedOff?: string[];
}): Workspace {
  const opened = new WeakMap<RequestContext, WorkspaceFiles>();
  const switchedOff = new Set(c.switchedOff?.flatMap((name) => [name, `${WORKSPACE_TOOL_PREFIX}${name}`]));
  let shared = new SkillIndex(c.search, []);
  let begun = 0;
  let taken = 0;

  async function refresh(): Promise<void> {
    const turn = ++begun;
    const skills = await Promise.all(
      c.skillLocations.filter((location) => isAbsolute(location)).map(readSkills),
    );
    // A refresh that began later has ended already, and saw more.
    if (turn < taken) return;
    taken = turn;
    shared = new SkillIndex(c.search, skills.flat());
  }

  /** The shared skills with those of the request's project over them. */
  async function indexFor(requestContext?: RequestContext): Promise<SkillIndex> {
    const root = requestContext && opened.get(requestContext)?.root;
    if (!root) return shared;
    const own = c.skillLocations
      .filter((location) => !isAbsolute(location))
      .map((location) => join(root, location));
    const found = (await Promise.all(own.map(readSkills))).flat();
    // A project can come from anybody, with a link to a private file in the place of a skill.
    const skills = found.filter(({ folder }) => resolveInside(root, join(folder, MANIFEST)));
    return skills.length > 0 ? new SkillIndex(c.search, skills, shared) : shared;
  }

  const workspace: Workspace = {
    init: refresh,
    skills: {
      refresh,
      normalizeId: (id) => id,
      async get(id, requestContext): Promise<Skill | null> {
        const skills = [...(await indexFor(requestContext)).skills.values()];
        const named = (wanted: string) =>
          skills.findLast((skill) => skill.id === wanted) ??
          skills.findLast((skill) => skill.name === wanted);
        // An installed skill is meant by its own name, also where that is another name of a different one.
        return named(id) ?? named(workspace.skills.normalizeId(id)) ?? null;
      },
      async search(query, limit, requestContext) {
        return (await indexFor(requestContext)).search(query, limit);
      },
    },
    fileTools: Object.fromEntries(
      Object.entries(c.fileTools).filter(([, tool]) => !switchedOff.has(tool.id)),
    ),
    async open(requestContext) {
      const files = await c.filesystem(requestContext);
      // Somebody may have put a skill into its folder, or changed one there, since the last run.
      await refresh();
      opened.set(requestContext, files);
      return files;
    },
  };
  return workspace;
}

import { mkdir } from 'node:fs/promises';
import { normalizeSkillGetId } from '../../common/skills';
import { createWorkspace, type ToolMap, WORKSPACE_TOOL_IDS, type Workspace } from '../../platform/agents';
import { putBackFolders } from '../../platform/files';
import { assertCanonicalCompositionMigrated, assertSafeProjectId, getProjectDir } from '../projects';
import { getSkillDirectories, skillsBelow } from './skillFolders';
import { tokenizeSkillText } from './tokenizeSkillText';

/** All workspaces of the program, each with an index of its own. */
const workspaces = new Set<Workspace>();

/**
 * The skills and the project's files, as an agent reaches them. Skill folders can be read and never written: they are
 * the instructions of all projects. `mayWrite` leaves out the tools that change files.
 */
export async function createSkillsWorkspace(fileTools: ToolMap, mayWrite: boolean): Promise<Workspace> {
  const { builtin, userGlobal, projectRelative } = getSkillDirectories();
  await mkdir(userGlobal, { recursive: true }).catch((error) =>
    console.warn("[skills] No folder for the user's skills:", error),
  );
  await putBackFolders(userGlobal);
  const { writeFile, editFile, mkdir: makeFolder, delete: remove } = WORKSPACE_TOOL_IDS;
  const workspace = createWorkspace({
    async filesystem(requestContext) {
      const projectId = requestContext.text('projectId');
      if (!projectId) throw new Error('Missing projectId in requestContext for workspace filesystem');
      assertSafeProjectId(projectId);
      await assertCanonicalCompositionMigrated(projectId, requestContext.text('episodeId'));
      return { root: getProjectDir(projectId), readable: [builtin, userGlobal] };
    },
    skillLocations: [builtin, skillsBelow(userGlobal), projectRelative],
    search: { k1: 1.5, b: 0.75, minTokenLength: 1, tokenize: tokenizeSkillText },
    fileTools,
    switchedOff: mayWrite ? [] : [writeFile, editFile, makeFolder, remove],
  });
  await workspace.init();
  workspace.skills.normalizeId = normalizeSkillGetId;
  workspaces.add(workspace);
  return workspace;
}

/** After a skill was installed or removed: every agent finds what is there now. */
export async function refreshSkillsWorkspace(): Promise<void> {
  await Promise.all([...workspaces].map(({ skills }) => skills.refresh()));
}

import { realpathSync } from 'node:fs';
import { basename, relative, resolve, sep } from 'node:path';
import { ownValue } from '../../../common/json';
import { toSlashes } from '../../../common/paths';
import { PLAN_FILE_PRIMITIVES } from '../../../common/storyboard';
import { WORKSPACE_TOOL_PREFIX } from '../../../platform/agents';
import { getProjectDir, resolveSafePath } from '../../projects';
import { TOOL_IDS, type ToolId } from '../toolIds';

interface ProtectedRow {
  names: string[];
  owners: ToolId[];
  refusal: (tool: ToolId, name: string) => string;
}

const operationOf = (tool: ToolId) => tool.replace(WORKSPACE_TOOL_PREFIX, '');

/** The orchestrator writes files, but has none of these tools. */
const leaveTo = (name: string, tool: ToolId) =>
  tool === TOOL_IDS.writeFile || tool === TOOL_IDS.editFile
    ? `没有这个工具时，委派 ${ownValue<string>(PLAN_FILE_PRIMITIVES, name)}。`
    : '';

/** Files with rules of their own. Only the tools that keep these rules may write them, in whatever folder they lie. */
const PROTECTED_FILES: ProtectedRow[] = [
  {
    names: ['canvas.json'],
    owners: [TOOL_IDS.writeCanvasJson, TOOL_IDS.patchCanvasJson, TOOL_IDS.repairJsonFile],
    refusal: (tool, name) =>
      `canvas.json 必须使用 write_canvas_json 或 patch_canvas_json，禁止 ${operationOf(tool)}。${leaveTo(name, tool)}`,
  },
  {
    names: ['research.md', 'script.md', 'storyboard.md', 'assets-prompts.md'],
    owners: [TOOL_IDS.commitPlanArtifact],
    refusal: (tool, name) =>
      `规范规划 Markdown 必须使用 commit_plan_artifact 提交，禁止 ${tool.replace(WORKSPACE_TOOL_PREFIX, 'workspace ')}。${leaveTo(name, tool)}`,
  },
  {
    names: ['visual-spec.json'],
    owners: [TOOL_IDS.patchVisualSpec, TOOL_IDS.repairJsonFile],
    refusal: (tool) =>
      `visual-spec.json 必须使用 read_visual_spec / patch_visual_spec，禁止 ${operationOf(tool)}。`,
  },
  {
    names: ['vudezi-brief.json'],
    owners: [TOOL_IDS.patchVudeziBrief, TOOL_IDS.repairJsonFile],
    refusal: (tool) => `vudezi-brief.json 必须使用 patch_vudezi_brief，禁止 ${operationOf(tool)}。`,
  },
  {
    names: ['project.json'],
    owners: [],
    refusal: (tool) => `project.json 由系统维护，禁止 ${operationOf(tool)}。`,
  },
];

/** The refusal to write a file that belongs to another tool, in words that name this tool. */
export class ProtectedFile extends Error {
  override readonly name = 'ProtectedFile';
}

/** Where a path that a model names leads; throws when it leaves the project, by ".." or by a link. */
export function resolveToolPath(projectId: string, path: string): string {
  return resolveSafePath(projectId, path);
}

/**
 * The same for a file that the tool will write, make or replace. Every path for an output that a model names goes
 * through here, or a film could be written over the plan.
 */
export function resolveToolOutput(projectId: string, path: string, tool: ToolId): string {
  const file = resolveToolPath(projectId, path);
  // A link has a name of its own, and a folder with the name of a protected file would keep that file away.
  const names = [...relative(getProjectDir(projectId), file).split(sep), basename(followLinks(file))].map(
    plainName,
  );
  for (const { names: files, owners, refusal } of PROTECTED_FILES) {
    const name = names.find((one) => files.includes(one));
    if (name && !owners.includes(tool)) throw new ProtectedFile(refusal(tool, name));
  }
  return file;
}

/** Whether a path names the page that a film is cut in: nobody changes it without the user's word. */
export function isFilmPage(path: string): boolean {
  return plainName(basename(resolve('/', toSlashes(path)))) === 'index.html';
}

/** Some systems know no letter case, and drop dots and blanks at the end. */
const plainName = (name: string) => name.toLowerCase().replace(/[. ]+$/, '');

function followLinks(file: string): string {
  try {
    return realpathSync.native(file);
  } catch {
    return file;
  }
}

import { isDelegationToolName, toolTitle as titleOf } from '../../../../common/chat';
import { isSubAgentToolName } from '../../../../common/pipeline';
import { WORKSPACE_TOOL_PREFIX } from '../../../../platform/agents/names';
import { t } from '../../../language';

// What a tool's name tells of the place of its calls and results in a message.

const SKILL_TOOLS = ['skill', 'skill_read', 'skill_search', 'search_skills', 'load_skill'];
const SHOWN_TOOLS = ['generate_image', 'generate_ppt', 'pexels_select_photos', 'pexels_select_videos'];

export function isSkillTool(name: string | undefined): boolean {
  return SKILL_TOOLS.includes(name ?? '');
}

export function isDelegation(name = ''): boolean {
  return isSubAgentToolName(name) || isDelegationToolName(name);
}

export function isFileTool(name = ''): boolean {
  return /file|list_?dir|artifact/i.test(name);
}

export function isWorkspaceTool(name = ''): boolean {
  return name.toLowerCase().startsWith(WORKSPACE_TOOL_PREFIX);
}

/** Their results are more than words about work: pictures, a slide deck, and films to choose from. */
export function isShownTool(name: string | undefined): boolean {
  return SHOWN_TOOLS.includes(name ?? '');
}

/** What they answer is a file's text, which may speak of errors of any kind. */
export function isReadOrWriteTool(name = ''): boolean {
  return /read_?file|list_files|list_?dir|write_file|edit_file/i.test(name);
}

/** In the language of the window. */
export const toolTitle = (name: string) => titleOf(name, t);

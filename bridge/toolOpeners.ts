import { TOOL_OPENERS, type ToolOpener } from '../common/toolWindows';
import { askPlain, type Member } from './members';

/** A member for each tool window that the user opens. */
export const toolOpeners = Object.fromEntries(
  TOOL_OPENERS.map(({ opener }) => [opener, askPlain(`tools:${opener}`)]),
) as { [Opener in ToolOpener]: Member<`tools:${Opener}`, (..._ignored: unknown[]) => Promise<unknown>> };

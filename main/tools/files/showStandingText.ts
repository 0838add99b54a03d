import { cutText } from '../../../common/text';
import { TOOL_IDS } from '../toolIds';

const MOST_SHOWN = 8_000;

/**
 * For a refusal to replace a text: what stands there, so that the next try can keep it. Of a long one only the beginning:
 * the rest must be read first.
 */
export function showStandingText(text: string): { isWhole: boolean; words: string } {
  const shown = cutText(text, MOST_SHOWN);
  const rest = text.length - shown.length;
  return rest === 0
    ? { isWhole: true, words: `它的全文如下：用户写的要保留在新内容里，除非他要求改。\n\n${text}` }
    : {
        isWhole: false,
        words: `它的开头如下，后面还有 ${rest} 个字符：先用 ${TOOL_IDS.readFile} 从 offsetChars ${shown.length} 读到末尾。用户写的要保留在新内容里，除非他要求改。\n\n${shown}`,
      };
}

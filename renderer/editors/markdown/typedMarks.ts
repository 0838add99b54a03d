/*
 * Swaps the kit's typing rules for emphasis and strikethrough for stricter ones, under which the
 * marked words may neither begin nor end with a space.
 */
import type { Editor } from '@milkdown/kit/core';
import { emphasisSchema, emphasisStarInputRule } from '@milkdown/kit/preset/commonmark';
import { strikethroughInputRule, strikethroughSchema } from '@milkdown/kit/preset/gfm';
import { markRule } from '@milkdown/kit/prose';
import { $inputRule } from '@milkdown/kit/utils';

/** Typed "*words*" become what they mean. The kit also takes "3 * 4 * 5" and "三~五场，七~九场" for that. */
export async function addTypedMarks(editor: Editor): Promise<void> {
  // Taken out first, since the kit's looser rules would still fire on text that the new ones
  // refuse.
  await editor.remove([emphasisStarInputRule, strikethroughInputRule]);
  editor.use([
    $inputRule((ctx) => markRule(/(?<![\w*:/])\*([^\s*]|[^\s*][^*]*[^\s*])\*$/, emphasisSchema.type(ctx))),
    $inputRule((ctx) => markRule(/(?<![\w~:/])~~([^\s~]|[^\s~].*?[^\s~])~~$/, strikethroughSchema.type(ctx))),
  ]);
}

/** A heading, or a line, that asks the user to choose before the media are made. */
const CHOICES =
  /\n(?=###[^\n]*(?:❓[^\n]*)?(?:待[你您]确认|创作选择|creative\s*choices)|[^\n#]*待[你您]确认[^\n]*创作选择)/i;
const CONFIRMATION = /阶段\s*3|确认与摘要|canvas\s*确认|phase\s*3|confirmation\s*(?:&|and)\s*summary/i;

/** A plan's summary and what it asks the user, between which the finished canvas stands; nothing for other texts. */
export function splitCreativeChoices(text: string): { before: string; after: string } | undefined {
  const at = text.search(CHOICES);
  const before = text.slice(0, at);
  const after = text.slice(at);
  return at >= 0 && CONFIRMATION.test(before) && after.trim() ? { before, after } : undefined;
}

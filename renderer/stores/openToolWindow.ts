/** Opens the tool window whose bridge member has this name; a name without one opens nothing. */
export async function openToolWindowByKey(key: string): Promise<void> {
  const openers = appBridge.tools as unknown as Record<string, (() => Promise<unknown>) | undefined>;
  await openers[key]?.();
}

/** A description as models read it best: what the tool does, when to use it, what it needs. */
export function describeTool(purpose: string, uses: string[], ...needs: string[]): string {
  return [purpose, '', '使用场景：', ...uses.map((use) => `- ${use}`), '', ...needs].join('\n');
}

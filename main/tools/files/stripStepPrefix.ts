/** Workflow steps call their files "step-2-research.md"; on the disk they are "research.md". */
export function stripStepPrefix(path: string): string {
  return path.replace(/^step-\d+-/, '');
}

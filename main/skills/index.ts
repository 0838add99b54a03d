export { checkZipEntries, isSafeZipPath } from './checkSkillPackage';
export { registerSkillMarketplaceHandlers } from './market/registerSkillMarketplaceHandlers';
export * from './packagePaths';
export { listSkillDocs } from './skillDocs';
export { getSkillDirectories } from './skillFolders';
export { createSkillsWorkspace } from './skillsWorkspace';

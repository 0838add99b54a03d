export { checkZipEntries, isSafeZipPath } from './checkSkillPackage';
export { registerSkillMarketplaceHandlers } from './market/registerSkillMarketplaceHandlers';
export * from './packagePaths';
export { buildSkillDocMeta, listSkillDocs, parseSkillManifest } from './skillDocs';
export { getSkillDirectories, type SkillFolders } from './skillFolders';
export { createSkillsWorkspace, refreshSkillsWorkspace } from './skillsWorkspace';

export * from './planArtifacts';
export * from './planFiles';
export * from './StoryboardShot';

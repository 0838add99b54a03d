export * from './planArtifacts';
export * from './planFiles';
export * from './StoryboardShot';
export * from './storyboardHeaders';
export * from './storyboardTable';

export type * from './SkillDoc';
export * from './skillIds';

export type * from './MarketplaceSkill';
export type * from './SkillDoc';
export * from './skillIds';
export * from './skillStatus';

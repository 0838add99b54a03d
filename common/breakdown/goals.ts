/** What a breakdown is for; "full" alone also writes a brief. */
export const VUDEZI_GOALS = ['full', 'viral', 'hook', 'diagnosis', 'mimic'] as const;
export type VudeziGoal = (typeof VUDEZI_GOALS)[number];

/** The wizard needs the brief, and "full" asks for every section already. */
export const WIZARD_VUDEZI_GOALS: readonly VudeziGoal[] = ['full'];

/** The goals in a list; all of them when it names none. */
export function parseVudeziGoals(value: unknown): VudeziGoal[] {
  const named = Array.isArray(value) ? value.filter((goal) => VUDEZI_GOALS.includes(goal)) : [];
  return named.length > 0 ? named : [...VUDEZI_GOALS];
}

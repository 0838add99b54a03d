/** How many seconds of work one second of a talking film takes, at best and at worst. */
const WORK_PER_SECOND = [20, 35];

/** The minutes that a talking film of this length will take to make: "10m–18m". */
export function estimateTalkWork(seconds: number): string {
  return WORK_PER_SECOND.map((work) => `${Math.max(1, Math.round((seconds * work) / 60))}m`).join('–');
}

/** What an advertisement is for; labelled "createProject.tvc.goals.<id>". */
export const TVC_GOALS = [
  'brand-awareness',
  'product-launch',
  'seasonal-campaign',
  'feature-highlight',
  'emotional-story',
] as const;
export type TvcGoal = (typeof TVC_GOALS)[number];

export const TVC_DURATIONS = ['15s', '30s', '60s'] as const;
export type TvcDuration = (typeof TVC_DURATIONS)[number];

export const TVC_ASPECT_RATIOS = ['16:9', '9:16', '1:1'] as const;
export type TvcAspectRatio = (typeof TVC_ASPECT_RATIOS)[number];

/** Labelled "createProject.tvc.tones.<id>"; "custom" goes with words of the user's own. */
export const TVC_TONES = [
  'cinematic',
  'minimalist-premium',
  'warm-lifestyle',
  'cold-tech',
  'retro-nostalgic',
  'playful',
  'emotional-narrative',
  'custom',
] as const;
export type TvcTone = (typeof TVC_TONES)[number];

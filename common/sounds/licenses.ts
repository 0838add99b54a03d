/** Under what a sound of the user's own may be used; a new one starts with the last. */
export const SFX_LICENSE_OPTIONS = ['mixkit-license', 'manual-upload', 'jianying-import'] as const;
export type SfxLicense = (typeof SFX_LICENSE_OPTIONS)[number];
export const DEFAULT_SFX_LICENSE: SfxLicense = 'jianying-import';

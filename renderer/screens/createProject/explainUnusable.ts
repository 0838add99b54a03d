import { ASSET_KINDS, assetTypeOfFile } from '../../../common/assets';
import { t } from '../../language';

/** Why projects can't use some of these files, which the system's file dialog offers all the same; nothing when they can. */
export function explainUnusable(names: readonly string[]): string | undefined {
  const unusable = names.filter((name) => !assetTypeOfFile(name));
  if (unusable.length === 0) return undefined;
  const isFromPhone = unusable.some((name) => /\.hei[cf]$/i.test(name));
  return [
    t('createProject.unusable', { names: unusable.join(', '), kinds: ASSET_KINDS }),
    ...(isFromPhone ? [t('createProject.saveAsJpeg')] : []),
  ].join(' ');
}

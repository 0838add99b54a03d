import { mergeAssetLists, type ProjectAsset } from '../../../common/assets';
import { anchorUrlToAsset } from '../../stores';

/** The reference pictures of a series: one of each character, and of each place at each time of day. */
export async function loadSeriesAnchorAssets(projectId: string): Promise<ProjectAsset[]> {
  const [characters, locations] = await Promise.all([
    appBridge.series.listCharacters({ projectId }),
    appBridge.series.listLocations({ projectId }),
  ]);
  const pictures = [
    ...(characters.success ? characters.data.characters : []),
    ...(locations.success ? locations.data.locations : []).flatMap(({ name, timeVariants }) =>
      // Agents write locations, too, and may leave the list out.
      (timeVariants ?? []).map((variant) => ({ ...variant, name: `${name}-${variant.label}` })),
    ),
  ];
  const assets = pictures.flatMap(
    ({ name, anchorImageUrl }) => (anchorImageUrl && anchorUrlToAsset(projectId, anchorImageUrl, name)) || [],
  );
  // One picture may stand for several.
  return mergeAssetLists(assets, []);
}

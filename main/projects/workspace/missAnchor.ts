/*
 * Goes through the stored characters and locations of a project and sets the anchor status to
 * 'missing' wherever the anchor's URL leads to the given path. The ids come from the file names in
 * the two folders, and the cards are read and changed one after the other.
 */
import { readdir } from 'node:fs/promises';
import { basename } from 'node:path';
import { assetUrlToProjectFilePath } from '../assets/assetUrls';
import { getProjectDir, resolveInWorkspace } from '../record/projectPaths';
import {
  readSeriesCharacter,
  readSeriesLocation,
  setCharacterAnchorStatus,
  setLocationVariantAnchorStatus,
} from './castFiles';

/** To be called when a picture was deleted: a person or place that it showed has none any more. */
export async function missAnchor(projectId: string, path: string): Promise<void> {
  const isGone = (anchorImageUrl = '') => {
    // A URL that makes the conversion throw counts as no match, so one odd card does not stop the
    // rest.
    try {
      return assetUrlToProjectFilePath(anchorImageUrl) === path;
    } catch {
      return false;
    }
  };
  for (const id of await listIds(projectId, 'characters')) {
    const character = await readSeriesCharacter(projectId, id).catch(() => undefined);
    if (isGone(character?.anchorImageUrl)) await setCharacterAnchorStatus(projectId, id, 'missing');
  }
  for (const id of await listIds(projectId, 'locations')) {
    const location = await readSeriesLocation(projectId, id).catch(() => undefined);
    for (const variant of location?.timeVariants ?? []) {
      if (!isGone(variant.anchorImageUrl)) continue;
      await setLocationVariantAnchorStatus(projectId, id, variant.id, 'missing');
    }
  }
}

async function listIds(projectId: string, kind: 'characters' | 'locations'): Promise<string[]> {
  const names = await readdir(resolveInWorkspace(getProjectDir(projectId), kind)).catch(() => []);
  // 'loc-a.json' gives the id 'loc-a', while names that begin with a dot are left out.
  return names.filter((name) => /^[^.].*\.json$/s.test(name)).map((name) => basename(name, '.json'));
}

/*
 * Applies an effect pack to one caption and answers with what came of it. The slow work is done
 * first: the pack is looked up, then its fonts and its sound are prepared. After that the
 * composition is changed through a synchronous callback, which could not wait for them; it finds
 * the caption, works out the values and returns the new page. Trouble with the sound only adds a
 * warning, while a missing pack, font or caption ends in a refusal.
 */
import { messageOf } from '../../../common/errors';
import type { Place } from '../../../common/project';
import { copyFileAtomic } from '../../../platform/files';
import { assetUrlToProjectFilePath, folderOf, resolveInWorkspace } from '../../projects';
import { sfxCatalogService } from '../../sounds';
import { fontCatalogService } from '../fonts';
import { changeCompositionFile, resolveCompositionFile } from '../workspace/compositionFile';
import { COMPOSITION_FILE } from '../workspace/WorkspaceSnapshot';
import { type CaptionTarget, parseCaptionGroups, resolveCaptionTarget } from './captionGroups';
import { effectPackCatalogService } from './effectPackCatalog';
import { type EffectPackOverrides, resolveEffectPackParams } from './effectPackParams';
import { type EffectSound, putEffectOnCaption } from './putEffectOnCaption';

const LONGEST_SOUND = 2;

export interface ApplyEffectPackRequest {
  place: Place;
  /** Its slug or its id. */
  packId: string;
  target: CaptionTarget;
  overrides?: EffectPackOverrides;
}

export interface ApplyEffectPackResult {
  success: boolean;
  message: string;
  packId?: string;
  /**
   * May be a name such as "caption-1", made from the position of a caption that has no id.
   */
  appliedCaptionId?: string;
  availableCaptionIds?: string[];
  compositionPath?: string;
  warnings?: string[];
}

/** Puts an effect pack on a caption of a workspace's composition, with its fonts and its sound. */
export async function applyEffectPack(request: ApplyEffectPackRequest): Promise<ApplyEffectPackResult> {
  const { place, packId, target, overrides = {} } = request;
  const refuse = (message: string) => ({ success: false, message });
  if (!effectPackCatalogService) return refuse('Effect pack catalog unavailable');
  if (!fontCatalogService) return refuse('Font catalog unavailable');
  const workspaceRoot = folderOf(place);
  const pack = effectPackCatalogService.getBySlugOrId(packId);
  if (!pack) return refuse(`Pack not found: ${packId}`);
  try {
    await fontCatalogService.prepareProjectFonts(workspaceRoot, pack.fontSpecs);
  } catch (error) {
    return refuse(`Font materialize failed: ${messageOf(error)}`);
  }
  const { sound, warnings } = await prepareSound(pack.sfxId, place);

  let answer: ApplyEffectPackResult | undefined;
  const change = changeCompositionFile(resolveCompositionFile(workspaceRoot).absolutePath, (html) => {
    // Set before anything here can throw, so that the catch below can tell a failure after the
    // reading from a failure to read.
    answer = refuse('');
    const found = resolveCaptionTarget(parseCaptionGroups(html), target);
    if ('error' in found) {
      answer = { ...refuse(found.error), availableCaptionIds: found.availableCaptionIds };
      return html;
    }
    const { caption } = found;
    // Without an override these stay the caption's words, even where the pack shows a default
    // text. With the caption "The end" and the default "WOW", params.text is "WOW" and ownWords is
    // "The end".
    const ownWords = overrides.text ?? caption.words;
    const params = resolveEffectPackParams(pack, overrides, caption);
    const changed = putEffectOnCaption(html, pack, caption, params, { ownWords, sound });
    if (pack.fontSpecs.length > 0 && !html.includes('fonts/font-face.css')) {
      warnings.push(
        'Add <link rel="stylesheet" href="fonts/font-face.css" /> to show the fonts of the effect.',
      );
    }
    answer = {
      success: true,
      message: `Applied effect pack ${pack.slug} to caption ${caption.captionId}`,
      packId: pack.id,
      appliedCaptionId: caption.captionId,
      compositionPath: COMPOSITION_FILE,
      warnings: [...warnings, ...changed.warnings],
    };
    return changed.html;
  });
  try {
    await change;
  } catch (error) {
    // An answer means that the callback had begun, so the error goes on to the caller: a script
    // that cannot be parsed, or a failed write after an answer that already says success.
    if (answer) throw error;
    return refuse(`Failed to read composition: ${messageOf(error)}`);
  }
  return answer!;
}

/** An effect without its sound is still worth having. */
async function prepareSound(
  sfxId: string | undefined,
  place: Place,
): Promise<{ sound?: EffectSound; warnings: string[] }> {
  if (!sfxId) return { warnings: [] };
  if (!sfxCatalogService) return { warnings: ['SFX catalog unavailable'] };
  const entry = sfxCatalogService.getEntryById(sfxId);
  if (!entry) return { warnings: [`SFX catalog entry not found: ${sfxId}`] };
  try {
    // Many captions have the same effect, and its sound is fetched once for all.
    const { fileName, assetUrl } = await sfxCatalogService.ensureLocalAsset(entry, place.projectId);
    // The src below is relative to the workspace's folder, so the sound has to lie there under the
    // same file name as the shared one.
    const [shared, own] = [
      assetUrlToProjectFilePath(assetUrl),
      resolveInWorkspace(folderOf(place), 'assets/audio', fileName),
    ];
    // An episode's composition reaches its own folder alone.
    if (own !== shared) await copyFileAtomic(shared, own);
    // A sound of 5 seconds gets 2, one of 1.2 keeps its 1.2.
    const durationSec = Math.min(entry.durationSeconds, LONGEST_SOUND);
    return { sound: { src: `assets/audio/${fileName}`, durationSec }, warnings: [] };
  } catch (error) {
    return { warnings: [`SFX materialize failed: ${messageOf(error)}`] };
  }
}

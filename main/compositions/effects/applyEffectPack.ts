import { messageOf } from '../../../common/errors';
import type { SeriesFields } from '../../../common/series';
import { sfxCatalogService } from '../../sounds';
import { fontCatalogService } from '../fonts';
import { changeCompositionFile, resolveCompositionFile } from '../workspace/compositionFile';
import { resolveZeravuraruToolContext } from '../workspace/resolveWorkspace';
import { type CaptionTarget, parseCaptionGroups, resolveCaptionTarget } from './captionGroups';
import { effectPackCatalogService } from './effectPackCatalog';
import { type EffectPackOverrides, resolveEffectPackParams } from './effectPackParams';
import { type EffectSound, putEffectOnCaption } from './putEffectOnCaption';

const LONGEST_SOUND = 2;

export interface ApplyEffectPackRequest {
  projectId: string;
  episodeId?: string;
  projectsDir: string;
  project: SeriesFields;
  /** Its slug or its id. */
  packId: string;
  target: CaptionTarget;
  overrides?: EffectPackOverrides;
}

export interface ApplyEffectPackResult {
  success: boolean;
  message: string;
  packId?: string;
  appliedCaptionId?: string;
  availableCaptionIds?: string[];
  compositionPath?: string;
  warnings?: string[];
}

/** Puts an effect pack on a caption of a workspace's composition, with its fonts and its sound. */
export async function applyEffectPack(request: ApplyEffectPackRequest): Promise<ApplyEffectPackResult> {
  const { projectId, packId, target, overrides = {} } = request;
  const refuse = (message: string) => ({ success: false, message });
  if (!effectPackCatalogService) return refuse('Effect pack catalog unavailable');
  if (!fontCatalogService) return refuse('Font catalog unavailable');
  const { workspaceRoot, compositionPath } = resolveZeravuraruToolContext(
    request.project,
    projectId,
    request.projectsDir,
    request.episodeId,
  );
  const pack = effectPackCatalogService.getBySlugOrId(packId);
  if (!pack) return refuse(`Pack not found: ${packId}`);
  try {
    await fontCatalogService.prepareProjectFonts(workspaceRoot, pack.fontSpecs);
  } catch (error) {
    return refuse(`Font materialize failed: ${messageOf(error)}`);
  }
  const { sound, warnings } = await prepareSound(pack.sfxId, projectId);

  let answer: ApplyEffectPackResult | undefined;
  const change = changeCompositionFile(resolveCompositionFile(workspaceRoot).absolutePath, (html) => {
    answer = refuse('');
    const found = resolveCaptionTarget(parseCaptionGroups(html), target);
    if ('error' in found) {
      answer = { ...refuse(found.error), availableCaptionIds: found.availableCaptionIds };
      return html;
    }
    const { caption } = found;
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
      compositionPath,
      warnings: [...warnings, ...changed.warnings],
    };
    return changed.html;
  });
  try {
    await change;
  } catch (error) {
    if (answer) throw error;
    return refuse(`Failed to read composition: ${messageOf(error)}`);
  }
  return answer!;
}

/** An effect without its sound is still worth having. */
async function prepareSound(
  sfxId: string | undefined,
  projectId: string,
): Promise<{ sound?: EffectSound; warnings: string[] }> {
  if (!sfxId) return { warnings: [] };
  if (!sfxCatalogService) return { warnings: ['SFX catalog unavailable'] };
  const entry = sfxCatalogService.getEntryById(sfxId);
  if (!entry) return { warnings: [`SFX catalog entry not found: ${sfxId}`] };
  try {
    // Many captions have the same effect, and its sound is fetched once for all.
    const { fileName } = await sfxCatalogService.ensureLocalAsset(entry, projectId);
    const durationSec = Math.min(entry.durationSeconds, LONGEST_SOUND);
    return { sound: { src: `assets/audio/${fileName}`, durationSec }, warnings: [] };
  } catch (error) {
    return { warnings: [`SFX materialize failed: ${messageOf(error)}`] };
  }
}

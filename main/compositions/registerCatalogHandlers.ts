/*
 * Connects the IPC channels for caption fonts and effects with the two catalog services. A success
 * carries `success: true` beside its fields. Failures go through `answer` with a message for the
 * request, or through withFontCode where the caller needs a code. Either service can be absent, so
 * each request that needs one looks it up anew and fails by itself.
 */
import { IPC_CHANNELS, type IpcFailure, ipcFail } from '../../bridge';
import { SUBTITLE_FONT_SECTION } from '../../common/instructions';
import { answer, explainFailure, registerIpcHandler } from '../requests';
import type { EffectPackCatalogService } from './effects/EffectPackCatalogService';
import { effectPackCatalogService } from './effects/effectPackCatalog';
import { type FontCatalogService, fontCatalogService } from './fonts';
import { FontCatalogError } from './fonts/FontCatalogError';

/** What windows may ask about the fonts and effects for captions. */
export function registerCatalogHandlers(): void {
  const { fontCatalog, effectPackCatalog } = IPC_CHANNELS;
  // The literal type `true` lets callers tell this answer from a failure by its `success` field.
  const ok = <Fields extends object>(fields: Fields) => ({ success: true as const, ...fields });

  registerIpcHandler(
    fontCatalog.list,
    answer('Failed to list the fonts', async () => ok({ entries: await openFonts().listCatalog() })),
  );
  registerIpcHandler(
    fontCatalog.sync,
    answer('Failed to sync the fonts', async () => ok({ count: await openFonts().syncFromSupabase() })),
  );
  registerIpcHandler(fontCatalog.materialize, ({ projectId, fonts }) =>
    withFontCode(async () => ok(await openFonts().materializeProjectFonts(projectId, fonts))),
  );
  registerIpcHandler(fontCatalog.downloadFull, ({ fontId }) =>
    withFontCode(async () => ok({ localPath: await openFonts().downloadFullFont(fontId) })),
  );
  // A constant text, so this works without a font catalog too.
  registerIpcHandler(fontCatalog.getStyleMatrix, () => ok({ markdown: SUBTITLE_FONT_SECTION }));
  registerIpcHandler(
    fontCatalog.checkGlyphs,
    answer('Failed to check the characters', async ({ text, fontId }) =>
      ok({ result: await openFonts().checkMissingGlyphs(text, fontId) }),
    ),
  );

  registerIpcHandler(
    effectPackCatalog.list,
    answer('Failed to list the effects', async (ask) => {
      const effects = openEffects();
      // Awaited first, so that the list is read only after the filling has ended.
      await effects.ensureFilled();
      return ok({ entries: effects.listCatalog(ask) });
    }),
  );
  registerIpcHandler(
    effectPackCatalog.sync,
    answer('Failed to sync the effects', async () => ok({ count: await openEffects().syncFromSupabase() })),
  );
  // An unknown slug is no failure: the answer succeeds with `entry: null`.
  registerIpcHandler(
    effectPackCatalog.getBySlug,
    answer('Failed to find the effect', ({ slug }) => ok({ entry: openEffects().getBySlug(slug) ?? null })),
  );
}

/**
 * To be called inside the work of a request, not at registration, where its error would stop the
 * remaining handlers from being registered.
 */
function openFonts(): FontCatalogService {
  if (!fontCatalogService) throw new Error('Font catalog unavailable');
  return fontCatalogService;
}

function openEffects(): EffectPackCatalogService {
  if (!effectPackCatalogService) throw new Error('Effect pack catalog unavailable');
  return effectPackCatalogService;
}

/** Callers tell an unknown font from a failed download by the code. */
async function withFontCode<Answer>(work: () => Promise<Answer>): Promise<Answer | IpcFailure> {
  try {
    // Without this await a rejection would pass by the catch.
    return await work();
  } catch (error) {
    // A FontCatalogError hands on its code, such as NOT_FOUND or DOWNLOAD_FAILED; other errors
    // come without one.
    return ipcFail(explainFailure(error), error instanceof FontCatalogError ? error.code : undefined);
  }
}

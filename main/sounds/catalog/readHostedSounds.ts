import type { SfxCatalogEntry, SfxCategory } from '../../../common/sounds';
import type { SqlRow } from '../../../platform/database';
import { getAnonSupabaseClient } from '../../account';
import { numberOr, rowsOf } from '../../remote';
import { HOSTED_SFX_COLUMNS, readSfxRow } from './SfxTable';

/** The hosted catalog as it is now; throws when it cannot be read. Sounds that lack what matters are left out. */
export async function readHostedSounds(): Promise<SfxCatalogEntry[]> {
  const hosted = getAnonSupabaseClient();
  const answer = await hosted.readAll<SqlRow>('sfx_catalog', {
    select: HOSTED_SFX_COLUMNS.join(','),
    where: [['enabled', 'is', true]],
    order: ['sort_order', 'id'],
  });
  const rows = rowsOf(answer);
  const usable = rows.filter(
    ({ id, name, oss_url, duration_seconds }) => id && name && oss_url && numberOr(-1)(duration_seconds) >= 0,
  );
  if (usable.length < rows.length) {
    console.warn(`[SfxCatalogService] ${rows.length - usable.length} incomplete sounds left out`);
  }

  const ids = [...new Set(usable.map(({ category_id }) => category_id).filter(Boolean))].map(String);
  // Without their names the sounds are still worth having.
  const categories =
    ids.length > 0
      ? await hosted.read<SqlRow>('sfx_categories', { select: 'id,name', where: [['id', 'in', ids]] })
      : undefined;
  const names = new Map(categories?.data?.map(({ id, name }) => [id, name]));
  return usable.map((row) => readSfxRow({ ...row, category_name: names.get(row.category_id) }));
}

/** In their order; throws when they cannot be read. */
export async function readHostedCategories(): Promise<SfxCategory[]> {
  const answer = await getAnonSupabaseClient().read<SqlRow>('sfx_categories', {
    select: 'id,name,sort_order',
    order: ['sort_order'],
  });
  return rowsOf(answer).map(({ id, name, sort_order }) => ({
    id: String(id),
    name: String(name),
    sortOrder: numberOr(0)(sort_order),
  }));
}

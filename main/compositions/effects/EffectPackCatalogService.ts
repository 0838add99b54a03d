import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { EffectPack, EffectPackCategory } from '../../../common/compositions';
import type { Database, SqlRow } from '../../../platform/database';
import { app } from '../../../platform/desktop';
import { getAnonSupabaseClient } from '../../account';
import { hostedFailure, NonsenseAnswer } from '../../remote';
import { hasHostedService } from '../../service-config';
import { EffectPackTable, readEffectPackRow } from './EffectPackTable';

/** The ready-made looks for captions: the hosted catalog as last seen. */
export class EffectPackCatalogService {
  private readonly table: EffectPackTable;
  private syncing: Promise<number> | undefined;

  constructor(database: Database) {
    this.table = new EffectPackTable(database);
  }

  /** In their order. */
  listCatalog({ category }: { category?: EffectPackCategory } = {}): EffectPack[] {
    return this.table.list(category);
  }

  getBySlug(slug: string): EffectPack | undefined {
    return this.table.find('slug', slug);
  }

  getBySlugOrId(key: string): EffectPack | undefined {
    return this.getBySlug(key) ?? this.table.find('id', key);
  }

  /** Copies the hosted catalog; answers its length. When it cannot be read, or one pack breaks a rule, the last copy stays. */
  syncFromSupabase(): Promise<number> {
    this.syncing ??= this.sync().finally(() => {
      this.syncing = undefined;
    });
    return this.syncing;
  }

  /**
   * For whoever looks at them all: on a first start they are still on their way, or could not be had before. A version
   * without a hosted catalog has those that ship with the program.
   */
  async ensureFilled(): Promise<void> {
    if (this.listCatalog().length > 0) return;
    if (hasHostedService()) await this.syncFromSupabase();
    else this.table.replace(await readShippedPacks());
  }

  private async sync(): Promise<number> {
    const { data, error } = await getAnonSupabaseClient().read<SqlRow>('effect_pack_catalog', {
      where: [['enabled', 'is', true]],
    });
    if (error || !data) throw hostedFailure(error ?? { message: 'The effect packs cannot be read' });
    const packs = readPacks(data);
    this.table.replace(packs);
    return packs.length;
  }
}

async function readShippedPacks(): Promise<EffectPack[]> {
  const text = await readFile(join(app.folder('resources'), 'effects.json'), 'utf8');
  return readPacks(JSON.parse(text));
}

function readPacks(rows: SqlRow[]): EffectPack[] {
  try {
    return rows.map(readEffectPackRow);
  } catch (cause) {
    throw new NonsenseAnswer('An effect pack breaks a rule', { cause });
  }
}

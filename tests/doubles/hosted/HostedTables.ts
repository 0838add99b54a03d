/*
 * Keeps rows in memory and answers REST reads and inserts in the manner of PostgREST, error codes
 * and content ranges included. TABLES says which columns exist, and a select list or an insert
 * that names another is refused. A read goes through the filters, then the projection with its
 * join, then the ordering, and last the cut to a page. The table method hands out the same stored
 * rows that reads and inserts work on, without column checks. The parsing helpers report a bad
 * query by throwing, which read turns into a 400 answer.
 */
import type { Answer, RecordedRequest } from '../kit';

type Row = Record<string, unknown>;

/** The columns that the program reads, by table. A signed-out caller sees no row of a private table. */
const TABLES: Record<string, { isPrivate?: true; columns: string }> = {
  app_versions: {
    columns:
      'id version release_channel publish_at min_supported_version update_policy release_notes download_url cooldown_hours',
  },
  app_version_platforms: { columns: 'version_id platform arch download_url checksum file_size' },
  media_api_keys: { columns: 'provider api_key enabled' },
  visual_spec_gallery: {
    columns:
      'id kind style title_zh title_en description_zh description_en sample_prompt_anchor default_prompt_anchor images project_types enabled sort_order',
  },
  font_catalog: {
    columns:
      'id font_id display_name family_name category scene_tags emotion_tags weights default_size_px default_color default_stroke default_animation license bundled full_font_oss_url enabled sort_order created_at updated_at',
  },
  effect_pack_catalog: {
    columns:
      'id slug name category tags scene_tags emotion_tags html_template css_template gsap_entrance gsap_exit duration_hint_sec font_specs sfx_id param_schema preview_config advanced_override enabled sort_order updated_at',
  },
  sfx_catalog: {
    columns:
      'id name category_id aliases tags prompt_examples oss_url oss_key duration_seconds license enabled sort_order created_at updated_at',
  },
  sfx_categories: { columns: 'id name sort_order' },
  skill_registry: {
    columns:
      'skill_id name icon description color version author category min_app_version published updated_at zip_url package_type child_skill_count',
  },
  announcements: {
    columns:
      'id type media_url title body action_label action_url sort_order enabled publish_at expires_at min_app_version',
  },
  home_banners: { columns: 'id title subtitle image_url poster_url link_target sort_order' },
  discover_categories: { columns: 'id name sort_order' },
  discover_feeds: {
    columns: 'title description html_url feed_url icon last_build_date qty category_id enabled sort_order',
  },
  ai_models: { isPrivate: true, columns: 'model_id display_name description type tags sort_order enabled' },
  voices: { isPrivate: true, columns: 'voice_id name preview_url category sort_order enabled' },
  prompt_gallery: {
    isPrivate: true,
    columns:
      'id title description content translated_content language category_id featured media media_thumbnails author_name author_link source_link source_published_at source_platform likes results_count',
  },
  categories: { isPrivate: true, columns: 'id name' },
  course_categories: { isPrivate: true, columns: 'id name sort_order' },
  courses: {
    isPrivate: true,
    columns: 'id category_id title cover_url video_url description duration sort_order',
  },
  canvas_template_categories: { columns: 'id name sort_order' },
  canvas_template_shares: {
    columns:
      'id user_id project_id title category_id cover_oss_key cover_media_type canvas_oss_key node_count asset_count author_display_name review_status reject_reason is_featured is_official submitted_at',
  },
  chat_uploads: {
    isPrivate: true,
    columns: 'user_id file_name oss_key content_hash file_size project_id stage_id',
  },
};

/** In rows, whatever is asked for. */
const LONGEST_ANSWER = 1000;

/** The hosted tables in memory, with the query forms that the program uses. */
export class HostedTables {
  /**
   * Filled on first use: a table that nobody has touched has no entry here, and table() then
   * stores an empty array for it.
   */
  private readonly rows = new Map<string, Row[]>();

  /**
   * Throws for a name outside TABLES, so a misspelt table fails at once. The rows are the stored
   * array itself, not a copy.
   */
  table(name: string): { rows: Row[]; set(rows: Row[]): void } {
    if (!TABLES[name]) throw new Error(`No hosted table is called ${name}`);
    const stored = this.rows.get(name) ?? [];
    this.rows.set(name, stored);
    // Replaces the contents in place, so that a rows array handed out earlier goes on showing the
    // current state.
    return { rows: stored, set: (rows) => void stored.splice(0, stored.length, ...rows) };
  }

  read(name: string, request: RecordedRequest, isSignedIn: boolean): Answer {
    const known = TABLES[name];
    if (!known) return failure(404, 'PGRST205', `Could not find the table 'public.${name}'`);
    try {
      // The helpers throw on an unknown column or operator, and the catch below makes a 400 of it
      // with the error's message.
      return this.select(name, known.isPrivate === true && !isSignedIn, request);
    } catch (error) {
      return failure(400, 'PGRST100', (error as Error).message);
    }
  }

  insert(name: string, request: RecordedRequest, isSignedIn: boolean): Answer {
    if (!isSignedIn)
      return failure(401, '42501', `new row violates row-level security policy for table "${name}"`);
    const columns = TABLES[name]?.columns.split(' ') ?? [];
    // The body may be one row or an array of rows; flat() makes a list of both.
    const added = [request.json].flat() as Row[];
    // Looks through the keys of the whole batch before anything is stored, so one unknown column
    // refuses the batch and leaves the table as it was.
    const stranger = added.flatMap(Object.keys).find((column) => !columns.includes(column));
    if (stranger) return failure(400, 'PGRST204', `Could not find the '${stranger}' column of '${name}'`);
    this.table(name).rows.push(...added);
    return { status: 201 };
  }

  /**
   * The order of the steps matters. Rows dropped by a filter or an inner join must be gone before
   * the total is counted, and sorting has to come before the page is cut.
   */
  private select(name: string, isHidden: boolean, request: RecordedRequest): Answer {
    const search = new URLSearchParams(request.search);
    const [select = '*', order, limit, offset] = ['select', 'order', 'limit', 'offset'].map(
      (key) => search.get(key) ?? undefined,
    );
    // Whatever is not a control word is a filter on a column. The pairs stay a list and not an
    // object, so a column named twice, as for a range, is tested twice.
    const filters = [...search].filter(([key]) => !['select', 'order', 'limit', 'offset'].includes(key));
    // Built before the rows are looked at, so a bad select list is refused even when the table is
    // hidden or empty.
    const project = projection(name, select, (joined) => this.table(joined).rows);
    const fitting = (isHidden ? [] : this.table(name).rows)
      .filter((row) => filters.every(([column, test]) => holds(row, column, test)))
      .flatMap((row) => project(row) ?? []);
    if (order) sort(fitting, order);

    const start = Number(offset ?? 0);
    // The limit can lower the cap but not raise it: limit=5000 still gives at most 1000 rows.
    const page = fitting
      .slice(start, start + Math.min(Number(limit ?? LONGEST_ANSWER), LONGEST_ANSWER))
      .map(({ shown }) => shown);
    // The total is sent just to a caller that asks for it in the prefer header; others get the
    // bare page, which is empty when the offset lies past the end.
    if (!request.headers.prefer?.includes('count=exact')) return { json: page };
    const total = fitting.length;
    // An offset equal to the total is still answered, with an empty page. With 25 rows, offset=25
    // passes and offset=26 gives 416.
    if (start > total) {
      const past = failure(416, 'PGRST103', 'Requested range not satisfiable');
      return { ...past, headers: { 'content-range': `*/${total}` } };
    }
    // Both ends are inclusive. With 25 rows, offset=20 and limit=10, the page has 5 rows, the
    // range is 20-24/25 and the status 206; an empty page has * for its range.
    const range = page.length > 0 ? `${start}-${start + page.length - 1}` : '*';
    return {
      status: page.length < total ? 206 : 200,
      headers: { 'content-range': `${range}/${total}` },
      json: page,
    };
  }
}

function failure(status: number, code: string, message: string): Answer {
  return { status, json: { code, message, details: null, hint: null } };
}

/**
 * The stored row travels beside the shown one because the order may name a column that the select
 * list leaves out.
 */
type Projected = { row: Row; shown: Row };

/** Reads "id,name,categories!inner(id,name)". Answers nothing for a row whose inner join finds none. */
function projection(
  table: string,
  select: string,
  rowsOf: (table: string) => Row[],
): (row: Row) => Projected | undefined {
  const known = TABLES[table]!.columns.split(' ');
  // Parses the list once and returns a function for the rows, so the parsing isn't repeated for
  // each of them.
  const wanted = split(select).map((item) => {
    // From "categories!inner(id,name)" come the table "categories", the inner mark and the columns
    // "id,name"; a plain column doesn't match and leaves all of them undefined.
    const [, joined, inner, columns] = /^(\w+)(!inner)?\((.*)\)$/.exec(item) ?? [];
    if (joined) return { joined, isInner: Boolean(inner), project: projection(joined, columns!, rowsOf) };
    if (item !== '*' && !known.includes(item)) throw new Error(`column ${table}.${item} does not exist`);
    return item;
  });
  return (row) => {
    const shown: Row = {};
    for (const item of wanted) {
      if (item === '*') for (const column of known) shown[column] = row[column] ?? null;
      else if (typeof item === 'string') shown[item] = row[item] ?? null;
      else {
        // The join is fixed: category_id of this row against id of the other table, compared
        // strictly, so a number doesn't find a text id.
        const other = rowsOf(item.joined).find(({ id }) => id === row.category_id);
        if (!other && item.isInner) return undefined;
        // Without the inner mark the row stays and has null in place of the joined one.
        shown[item.joined] = other ? item.project(other)!.shown : null;
      }
    }
    return { row, shown };
  };
}

/**
 * The test is an operator and a value, as in "eq.true". An operator that isn't handled here
 * throws.
 */
function holds(row: Row, column: string, test: string): boolean {
  if (column === 'or') {
    // "(expires_at.is.null,expires_at.gt.2026-01-01)" loses its brackets and falls into two
    // conditions; one that holds is enough. In the first, the name is expires_at and "is.null"
    // goes back into holds as the test.
    return split(test.slice(1, -1)).some((condition) => {
      const [, name, rest] = /^(\w+)\.(.*)$/s.exec(condition)!;
      return holds(row, name!, rest!);
    });
  }
  const [, operator, expected] = /^(\w+)\.(.*)$/s.exec(test) ?? [];
  const value = row[column] ?? null;
  // Compares texts, so null, true and false are matched by their names; a missing column has
  // become null above.
  if (operator === 'is') return String(value) === expected;
  if (operator === 'in') return split(expected!.slice(1, -1)).some((item) => String(value) === unquote(item));
  if (operator === 'eq') return String(value) === unquote(expected!);
  // Null is neither below nor above anything, as in SQL, so a row without a value fails both
  // comparisons.
  if (operator === 'lte') return value !== null && compare(value, unquote(expected!)) <= 0;
  if (operator === 'gt') return value !== null && compare(value, unquote(expected!)) > 0;
  throw new Error(`failed to parse filter (${test})`);
}

/** At the commas that stand outside quotes and brackets. */
function split(list: string): string[] {
  // Matches the pieces instead of the commas: "id,categories!inner(id,name)" gives two items, not
  // three. Brackets may stand one deep. An empty list matches nothing and gives an empty array.
  return list.match(/(?:"(?:\\.|[^"\\])*"|\((?:"(?:\\.|[^"\\])*"|[^()"])*\)|[^,"(])+/g) ?? [];
}

function unquote(text: string): string {
  return text.startsWith('"') ? text.slice(1, -1).replace(/\\(.)/g, '$1') : text;
}

/**
 * Numbers are compared as numbers. Other values are compared as moments if they parse as dates, so
 * two spellings of one moment are equal, and otherwise as text.
 */
function compare(a: unknown, b: unknown): number {
  if (typeof a === 'number') return a - Number(b);
  const [first, second] = [a, b].map((value) =>
    Number.isNaN(Date.parse(String(value))) ? String(value) : Date.parse(String(value)),
  );
  return first! < second! ? -1 : first! > second! ? 1 : 0;
}

function sort(rows: Projected[], order: string): void {
  // "sort_order.asc,updated_at.desc.nullslast" becomes two keys of up to three parts; a later key
  // decides when the earlier ones are equal.
  const keys = order.split(',').map((key) => key.split('.'));
  rows.sort((a, b) => {
    for (const [column = '', direction, nulls] of keys) {
      const [first, second] = [a.row[column] ?? null, b.row[column] ?? null];
      // Null counts as the greatest value, as in Postgres: last when ascending, and first when
      // descending unless nullslast keeps it from being turned.
      const way = first === second ? 0 : first === null ? 1 : second === null ? -1 : compare(first, second);
      const isTurned =
        direction === 'desc' && !(nulls === 'nullslast' && (first === null || second === null));
      if (way !== 0) return isTurned ? -way : way;
    }
    // Equal rows keep the order they were stored in, since the sort is stable.
    return 0;
  });
}

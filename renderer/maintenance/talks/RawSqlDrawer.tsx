/*
 * Lets the user write SQL and see the answer as a table. The text, the loading flag, the error and
 * the result all live in the memory store, so they do not depend on this drawer staying mounted.
 * Table buttons and typing both write the query text, and the run button and the keyboard both
 * hand it to executeQuery. The answer is then drawn in rows of fixed columns.
 */
import { Play } from 'lucide-react';
import type { QueryResult } from '../../../bridge';
import { useTranslation } from '../../language';
import { useMemoryStore } from '../../stores';
import { Button, Notice, RowsInSight, Spinner, TextArea } from '../../widgets';
import { abbreviateJson } from './storedContent';

/** Questions to the database in its own language. It reads, and changes nothing. */
export function RawSqlDrawer() {
  // A table button replaces the whole query text but does not run it.
  const { t } = useTranslation();
  const { tableStats, querySql, queryResult, queryLoading, queryError } = useMemoryStore();
  const { setQuerySql, executeQuery } = useMemoryStore();
  const text = (key: string) => t(`settings.memory.sql.${key}`);
  // Guards both ways to run a query: blank text and a query still under way stop the button and
  // the shortcut alike.
  const isReady = querySql.trim() !== '' && !queryLoading;
  return (
    <section className="sql-drawer tl-card" aria-label={t('settings.memory.session.rawSql')}>
      <div className="sql-drawer__tables">
        {tableStats.map(({ name }) => (
          <Button key={name} tone="quiet" onClick={() => setQuerySql(`SELECT * FROM ${name} LIMIT 20`)}>
            {name}
          </Button>
        ))}
      </div>
      <div className="sql-drawer__query">
        <TextArea
          rows={3}
          spellCheck={false}
          placeholder="SELECT * FROM ..."
          aria-label={text('label')}
          value={querySql}
          onChange={(event) => setQuerySql(event.target.value)}
          onKeyDown={(event) => {
            // Enter alone stays a line break in the text field; with Ctrl or Cmd it runs the
            // query.
            if (event.key === 'Enter' && (event.ctrlKey || event.metaKey) && isReady)
              void executeQuery(querySql);
          }}
        />
        <div>
          <span>{text('readonly')}</span>
          <Button disabled={!isReady} onClick={() => void executeQuery(querySql)}>
            {queryLoading ? <Spinner /> : <Play size={14} />}
            {text('run')}
          </Button>
        </div>
      </div>
      <div className="sql-drawer__answer">
        {queryLoading && <p role="status">{t('common.loading')}</p>}
        {queryError && (
          <Notice tone="danger">
            <span>{queryError}</span>
          </Notice>
        )}
        {queryResult && <Answer {...queryResult} />}
      </div>
    </section>
  );
}

/**
 * Takes the result's fields as props. Cells are looked up by column name, so the order of columns
 * comes from the list and not from the row objects.
 */
function Answer({ columns, rows, duration, hasMore }: QueryResult) {
  const { t, language } = useTranslation();
  // Rows carry no id that could be relied on, so their place, counted from 1, is both the number
  // shown and the key.
  const numbered = rows.map((row, position) => ({ row, number: String(position + 1) }));
  // Head and rows share this grid, or the columns would not line up. The table's width repeats the
  // same sums: three columns give 48 + 3 × 180 = 588 pixels. Change both together.
  const style = { gridTemplateColumns: `48px repeat(${columns.length}, 180px)` };
  return (
    <>
      <p className="tl-figures">
        {t('settings.memory.sql.rows', { count: rows.length.toLocaleString(language), duration })}
      </p>
      {hasMore && <Notice tone="warning">{t('settings.memory.sql.hasMore')}</Notice>}
      <div className="sql-table" style={{ width: 48 + columns.length * 180 }}>
        <div className="sql-table__row" style={style}>
          {['#', ...columns].map((name) => (
            <b key={name} className="tl-one-line" title={name}>
              {name}
            </b>
          ))}
        </div>
        <RowsInSight rows={numbered} keyOf={({ number }) => number} height={28}>
          {({ row, number }) => (
            <div className="sql-table__row" style={style}>
              <span>{number}</span>
              {columns.map((name) => (
                <span key={name} className="tl-one-line" title={cellText(row[name])}>
                  {cellText(row[name])}
                </span>
              ))}
            </div>
          )}
        </RowsInSight>
      </div>
    </>
  );
}

/**
 * A column missing from the row becomes a dash. Null counts as an object in JavaScript, so it
 * takes the JSON way together with lists and objects.
 */
function cellText(value: unknown): string {
  if (value === undefined) return '—';
  return typeof value === 'object' ? abbreviateJson(value) : String(value);
}

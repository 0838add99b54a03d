/*
 * Supplies the part of the memory store that inspects the database: general facts, the rows of one
 * expanded table, and free SQL. Its actions ask the bridge and write the answers into the shared
 * store. Opening the diagnostics or a table starts the matching load without waiting for it.
 * Queries go through `loadInto`, which keeps an overtaken answer out, while the other loads set
 * their own loading flags.
 */
import type { AnswerOf, ObservationalMemoryStatus, QueryResult, TableCount } from '../../../bridge';
import { AGENT_TABLES } from '../../../platform/agents/names';
import { dataOf } from '../dataOf';
import { loadInto } from '../loadInto';
import { type MemorySlice, tellFailure } from './slice';
import type { MemoryStore } from './useMemoryStore';

const TABLE_PAGE = 20;

/**
 * Takes the data type from the successful branch of an answer; a failed branch becomes `never` and
 * so drops out of the union.
 */
type Answered<Answer> = Answer extends { success: true; data: infer Data } ? NonNullable<Data> : never;

export interface DatabaseArea {
  dbInfo: Answered<AnswerOf<'memory:getDbInfo'>> | null;
  tableStats: TableCount[];
  observationalMemory: ObservationalMemoryStatus | null;
  /**
   * Covers the database facts alone; table statistics and observations may still be on their way
   * when it turns false.
   */
  diagnosticLoading: boolean;
  diagnosticExpanded: boolean;
  /**
   * Holds one name, so opening a table closes the one before.
   */
  expandedTable: string | null;
  tableColumns: string[];
  tableRows: Record<string, unknown>[];
  tableTotal: number;
  /** From 0. */
  tablePage: number;
  tableLoading: boolean;
  querySql: string;
  queryResult: QueryResult | null;
  queryLoading: boolean;
  queryError: string | null;
  showRawSql: boolean;

  loadDiagnosticInfo(): Promise<void>;
  toggleDiagnosticExpanded(): void;
  loadTableRows(tableName: string, page: number): Promise<void>;
  toggleTable(tableName: string): void;
  executeQuery(sql: string): Promise<void>;
  setQuerySql(sql: string): void;
  toggleRawSql(): void;
}

export const databaseArea: MemorySlice<DatabaseArea> = (set, get) => ({
  dbInfo: null,
  tableStats: [],
  observationalMemory: null,
  diagnosticLoading: false,
  diagnosticExpanded: true,
  expandedTable: null,
  tableColumns: [],
  tableRows: [],
  tableTotal: 0,
  tablePage: 0,
  tableLoading: false,
  querySql: `SELECT * FROM ${AGENT_TABLES.threads} LIMIT 20`,
  queryResult: null,
  queryLoading: false,
  queryError: null,
  showRawSql: false,

  async loadDiagnosticInfo() {
    // A second call during a load returns at once and does not wait for the first.
    if (get().diagnosticLoading) return;
    set({ diagnosticLoading: true });
    try {
      const dbInfo = dataOf(await appBridge.memory.getDbInfo(), 'Failed to get DB info');
      set({ dbInfo, diagnosticLoading: false });
    } catch (failure) {
      tellFailure(failure, 'Failed to get DB info');
      set({ diagnosticLoading: false });
      // The two further reads start only after the database facts have come.
      return;
    }
    // Both can take long, and the file's own facts are there already.
    void Promise.all([appBridge.memory.getTableStats(), appBridge.memory.getObservationalMemory()])
      .then(([tables, observations]) =>
        set({
          ...(tables.success && { tableStats: tables.data }),
          ...(observations.success && { observationalMemory: observations.data }),
        }),
      )
      .catch((failure) => tellFailure(failure, 'Failed to load extended diagnostic info'));
  },
  toggleDiagnosticExpanded() {
    const diagnosticExpanded = !get().diagnosticExpanded;
    set({ diagnosticExpanded });
    // The section starts expanded, so this loads only when it is opened again and no facts are
    // held yet.
    if (diagnosticExpanded && !get().dbInfo) void get().loadDiagnosticInfo();
  },
  async loadTableRows(tableName, page) {
    set({ tableLoading: true, tablePage: page });
    try {
      // Pages count from 0: page 2 asks for 20 rows from offset 40.
      const ask = { tableName, offset: page * TABLE_PAGE, limit: TABLE_PAGE };
      const { columns, rows, total } = dataOf(
        await appBridge.memory.getTableRows(ask),
        'Failed to load table rows',
      );
      set({ tableColumns: columns, tableRows: rows, tableTotal: total, tableLoading: false });
    } catch (failure) {
      tellFailure(failure, 'Failed to load table rows');
      // Clears the old rows, which would otherwise stand under the name of a table that could not
      // be read.
      set({ tableColumns: [], tableRows: [], tableTotal: 0, tableLoading: false });
    }
  },
  toggleTable(tableName) {
    const isOpen = get().expandedTable === tableName;
    set({ expandedTable: isOpen ? null : tableName });
    if (!isOpen) void get().loadTableRows(tableName, 0);
  },
  executeQuery(sql) {
    // `loadInto` resets the error but not the data, so the last result is cleared here and stays
    // null if the query fails.
    set({ queryResult: null });
    return loadInto<MemoryStore, QueryResult>(
      set,
      { loading: 'queryLoading', error: 'queryError' },
      appBridge.memory.executeQuery({ sql }),
      'Query failed',
      (queryResult) => ({ queryResult }),
    );
  },
  setQuerySql: (querySql) => set({ querySql }),
  toggleRawSql: () => set(({ showRawSql }) => ({ showRawSql: !showRawSql })),
});

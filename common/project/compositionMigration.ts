/** How the change of one workspace to a single composition went. */
export interface CompositionMigrationScopeEntry {
  scopeKey: string;
  selectedVariantId: string;
  status: 'pending' | 'completed' | 'failed';
  backupPath: string;
  completedAt: string;
  error?: string;
}

export interface CompositionMigrationReport {
  version: 'canonical-composition-v1';
  /** By scope key: "project" or "episode:<id>". */
  scopes: Record<string, CompositionMigrationScopeEntry>;
}

import { supabaseAuthService } from '../account';

/**
 * The enabled rows of a hosted catalog, in their order. Null when signed out or when the backend does not answer;
 * the log tells why.
 */
export async function readHostedCatalog<Row extends { enabled: boolean | null }>(
  kind: 'Model' | 'Voice',
  table: string,
  columns: string,
): Promise<Row[] | null> {
  const service = `[${kind}Service]`;
  try {
    if (!(await supabaseAuthService.getCurrentSession()).loggedIn) {
      console.warn(`${service} not logged in, cannot fetch ${kind.toLowerCase()}s`);
      return null;
    }
    const { data, error } = await supabaseAuthService
      .getClient()
      .read<Row>(table, { select: columns, order: ['sort_order'] });
    if (!error) return (data ?? []).filter(({ enabled }) => enabled !== false);
    console.warn(`${service} fetch${kind}s failed:`, error.message);
  } catch (error) {
    console.warn(`${service} fetch${kind}s threw:`, error);
  }
  return null;
}

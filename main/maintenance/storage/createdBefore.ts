/** What was made more than so many days ago. The agents' tables hold times as `toISOString` writes them. */
export function createdBefore(days: number): { sql: string; args: string[] } {
  return { sql: "createdAt < strftime('%Y-%m-%dT%H:%M:%fZ', 'now', ?)", args: [`-${days} days`] };
}

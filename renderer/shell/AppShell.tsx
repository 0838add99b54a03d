export function AppShell() {
  return <main />;
}

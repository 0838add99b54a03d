/** The file that an address of the asset server names. */
export function pathFromAssetServerUrl(url: string): string | undefined {
  return URL.canParse(url) ? new URL(url).searchParams.get('path') || undefined : undefined;
}

export function pathsFromHookFrameUrls(urls: readonly unknown[]): string[] {
  return urls.flatMap((url) => (typeof url === 'string' ? (pathFromAssetServerUrl(url) ?? []) : []));
}

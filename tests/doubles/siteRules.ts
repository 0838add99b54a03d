import type { Doubles } from '.';

/** Leads a browser that asks for the social platforms to their stand-ins. */
export function browserArgsFor({ socialSites, secureFiles }: Doubles): string[] {
  const hostOf = (url: string) => new URL(url).host;
  const sites = ['*.xiaohongshu.com', '*.douyin.com', '*.kuaishou.com', '*.bilibili.com'];
  const rules = [
    ...sites.map((site) => `MAP ${site} ${hostOf(socialSites.url)}`),
    `MAP media.doubles.test ${hostOf(secureFiles.url)}`,
  ];
  return [`--host-resolver-rules=${rules.join(',')}`, '--ignore-certificate-errors'];
}

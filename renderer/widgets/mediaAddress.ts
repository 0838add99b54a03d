import { useContext } from 'react';
import { create } from 'zustand';
import { assetSegmentsToRelativePath, toPageUrl } from '../../common/assets';
import { isHostAllowed, webMediaPageUrl } from '../../common/webMedia';
import { findWebAddress, holdAddress } from './webMedia/heldAddress';
import { IsPublished } from './webMedia/places';
import { useWebMediaHosts } from './webMedia/useWebMediaHosts';

/**
 * A medium that is made again keeps its name, and a page goes on showing what it has loaded under an address. So the
 * versions of files that were written since the page opened belong to their addresses; stored ones have none.
 */
const useMediaVersions = create<{ versions: ReadonlyMap<string, number> }>(() => ({ versions: new Map() }));

/** `media` are paths in the project, each with its version. */
export function noteMediaVersions(projectId: string, media: Record<string, number>): void {
  useMediaVersions.setState(({ versions }) => {
    const next = new Map(versions);
    for (const [path, version] of Object.entries(media)) next.set(`${projectId}/${path}`, version);
    return { versions: next };
  });
}

/**
 * Where the page finds a medium, in the version that lies on the disk. One of the web, unless a service has published
 * it, loads from allowed hosts alone: else the answer is an address that loads nothing, known by `heldAddressOf`.
 */
export function mediaPageUrl(url: string, isPublished = false): string {
  const { versions } = useMediaVersions.getState();
  return pageUrlOf(url, versions, isPublished || useWebMediaHosts.getState().hosts);
}

/** The same for what is on screen: it changes when the file is written. */
export function useMediaPageUrl(url: string): string;
export function useMediaPageUrl(url: string | undefined): string | undefined;
export function useMediaPageUrl(url: string | undefined): string | undefined {
  const isPublished = useContext(IsPublished);
  const hosts = useWebMediaHosts((media) => media.hosts);
  return useMediaVersions(({ versions }) =>
    url === undefined ? undefined : pageUrlOf(url, versions, isPublished || hosts),
  );
}

type Versions = ReadonlyMap<string, number>;

const PLAIN_WEB = /^http:\/\/(?!localhost\b|127\.|[^/:]*\.localhost\b)/i;

/** `hosts` are those from which media of the web load; true lets them load directly. */
function pageUrlOf(url: string, versions: Versions, hosts: true | readonly string[]): string {
  // The windows' policy lets no other pictures in, and nearly every server has both addresses.
  if (hosts === true) return withVersion(url.replace(PLAIN_WEB, 'https://'), versions);
  const address = findWebAddress(url);
  if (!address) return withVersion(url, versions);
  return isHostAllowed(address, hosts) ? webMediaPageUrl(address) : holdAddress(address);
}

function withVersion(url: string, versions: Versions): string {
  const address = toPageUrl(url);
  const version = versions.size > 0 && versions.get(fileOf(address));
  // An address with a version of its own names the file that was listed with it.
  if (!version || /[?&]v=/.test(address)) return address;
  const [place = '', fragment] = address.split('#');
  return `${place}${place.includes('?') ? '&' : '?'}v=${version}${fragment === undefined ? '' : `#${fragment}`}`;
}

/** "<project>/<path in the project>" of an address on this page. */
function fileOf(address: string): string {
  const [, scheme, path = ''] = /^\/~(asset|projectfile)\/([^?#]+)/.exec(address) ?? [];
  try {
    const [projectId = '', ...segments] = path.split('/').map(decodeURIComponent);
    const file = scheme === 'asset' ? assetSegmentsToRelativePath(segments) : segments.join('/');
    return `${projectId}/${file}`;
  } catch {
    return '';
  }
}

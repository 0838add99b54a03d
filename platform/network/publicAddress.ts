import { type LookupAddress, lookup } from 'node:dns';
import { BlockList, isIP, isIPv4, type LookupFunction } from 'node:net';

/** The address, or what its name resolves to, lies on this machine or in a private network. */
export class AddressRefused extends Error {
  override readonly name = 'AddressRefused';
  constructor(message = 'Local and private addresses are not allowed') {
    super(message);
  }
}

/** VPNs that make addresses up answer every name with one of these. Written as a number it is the VPN on this machine. */
const madeUp = listNetworks([['198.18.0.0', 15]]);
const inner = listNetworks(
  [
    ['0.0.0.0', 8],
    ['10.0.0.0', 8],
    ['100.64.0.0', 10],
    ['127.0.0.0', 8],
    ['169.254.0.0', 16],
    ['172.16.0.0', 12],
    ['192.0.0.0', 24],
    // For examples in texts.
    ['192.0.2.0', 24],
    ['198.51.100.0', 24],
    ['203.0.113.0', 24],
    ['192.168.0.0', 16],
    ['198.18.0.0', 15],
    ['224.0.0.0', 3],
  ],
  [
    ['::', 127],
    // Ways to write an IPv4 address that a translator would follow.
    ['64:ff9b:1::', 48],
    ['2002::', 16],
    ['2001:db8::', 32],
    ['fc00::', 7],
    ['fe80::', 10],
    ['ff00::', 8],
  ],
);

type Network = readonly [address: string, bits: number];

function listNetworks(networks: readonly Network[], of6: readonly Network[] = []): BlockList {
  const list = new BlockList();
  for (const [address, bits] of networks) {
    list.addSubnet(address, bits, 'ipv4');
    // Networks without IPv4 write the addresses of half of the web so.
    list.addSubnet(`64:ff9b::${address}`, 96 + bits, 'ipv6');
  }
  for (const [address, bits] of of6) list.addSubnet(address, bits, 'ipv6');
  return list;
}

const holds = (list: BlockList, address: string) => list.check(address, isIPv4(address) ? 'ipv4' : 'ipv6');

/** Whether an IP address is none that a public web page lives at. IPv4 written as IPv6 counts as IPv4. */
export function isPrivateAddress(address: string): boolean {
  return holds(inner, address);
}

/** Endings that no public name has. */
const HOME_NAME =
  /(?:^|\.)(?:localhost|localdomain|local|lan|home|home\.arpa|internal|intranet|private|corp)$|^[^.]*$/i;

/** Whether only a home or an office has such a name: "localhost", "nas", "nas.lan". */
export function isHomeName(host: string): boolean {
  return isIP(host) === 0 && HOME_NAME.test(host.replace(/\.$/, ''));
}

/** Those of a name's addresses under which a public page may live. None for a name that is at home. */
export function publicOnes(addresses: readonly LookupAddress[]): LookupAddress[] {
  return addresses.filter(({ address }) => !isPrivateAddress(address) || holds(madeUp, address));
}

/** A look-up for sockets. It judges the very addresses that get connected, so a name cannot change in between. */
export const lookupPublic: LookupFunction = (hostname, options, callback) => {
  if (isHomeName(hostname)) return callback(new AddressRefused(), '');
  lookup(hostname, { ...options, all: true }, (error, addresses: LookupAddress[]) => {
    if (error) return callback(error, '');
    const allowed = publicOnes(addresses);
    if (allowed.length === 0) return callback(new AddressRefused(), '');
    if (options.all) return callback(null, allowed);
    callback(null, allowed[0]!.address, allowed[0]!.family);
  });
};

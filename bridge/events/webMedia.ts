/**
 * Types one channel, whose payload is a list of hosts.
 */
export interface WebMediaEvents {
  'webMedia:onHosts': { hosts: string[] };
}

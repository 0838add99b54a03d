import { lookup } from 'node:dns';
import type { LookupFunction } from 'node:net';
import { serviceConfig } from '../service-config';

/** A look-up that knows the `hosts` of the service settings, for libraries with connections of their own. */
export const lookupHost: LookupFunction = (hostname, options, callback) => {
  const address = serviceConfig().hosts[hostname]?.split(':')[0];
  if (!address) return lookup(hostname, options, callback);
  if (options.all) return callback(null, [{ address, family: 4 }]);
  callback(null, address, 4);
};

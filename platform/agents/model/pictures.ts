import type { ModelEndpoint } from '../types/models';
import type { GatewayError } from './errors';

/** Nothing tells beforehand which models take pictures: those that have refused them, until the program ends. */
const withoutSight = new Set<string>();

const keyOf = ({ url, id }: ModelEndpoint) => `${url} ${id}`;

export function takesPictures(endpoint: ModelEndpoint): boolean {
  return !withoutSight.has(keyOf(endpoint));
}

/** Whether a service says that its model takes no pictures at all. */
export function refusesAllPictures(reason: string): boolean {
  return (
    (reason.includes('image_url') && /expected `text`|only supported by/.test(reason)) ||
    /(?:not|n't|no endpoints found that) support\w* (?:\w+ ){0,2}(?:images?|vision|multi-?modal)/i.test(
      reason,
    ) ||
    /\b(?:images?|vision|multi-?modal)(?: \w+)? (?:is|are) not (?:supported|enabled|available)/i.test(reason)
  );
}

/** What may be wrong with one picture, or with the length of a request. */
const PASSING_REASON = /too (?:large|long|big|many)|exceed|maximum|limit|format|decod|corrupt|invalid image/i;

/** Whether a request may have been refused for its pictures. When something else was wrong, it fails without them, too. */
export function mayMindPictures({ status = 0, message }: GatewayError): boolean {
  return [400, 413, 415, 422].includes(status) || refusesAllPictures(message);
}

/** For a refusal that was one of pictures, since the same request went through without them. */
export function noteRefusal(endpoint: ModelEndpoint, { message }: GatewayError): void {
  if (refusesAllPictures(message) || !PASSING_REASON.test(message)) withoutSight.add(keyOf(endpoint));
}

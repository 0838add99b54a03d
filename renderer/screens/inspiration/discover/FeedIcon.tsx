/*
 * Draws the icon of a feed at a width of 40; the sign is built once and either stands alone or
 * becomes the child of the thumbnail.
 */
import type { DiscoverFeed } from '../../../../common/feeds';
import { Thumbnail } from '../../../widgets';
import { FeedSign } from '../articles/FeedSign';

/** Its own picture, else its first letter. */
export function FeedIcon({ feed }: { feed: DiscoverFeed }) {
  const sign = <FeedSign title={feed.title} />;
  return (
    <span className="feed-icon">
      {feed.icon ? (
        <Thumbnail url={feed.icon} width={40}>
          {sign}
        </Thumbnail>
      ) : (
        sign
      )}
    </span>
  );
}

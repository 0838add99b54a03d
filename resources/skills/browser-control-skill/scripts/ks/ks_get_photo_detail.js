// ks_get_photo_detail.js: a film or a set of pictures, with its files.
const PARAMS = {
  photo_id: '',
  detail_url: '',
};

/** A record anywhere in the page's data for which `fits` holds. */
function findRecord(value, fits, depth = 0) {
  // The depth limit ends the search in records that refer back to themselves. The start counts as
  // depth 0, so values down to depth 8 are looked at.
  if (!value || typeof value !== 'object' || depth > 8) return undefined;
  if (fits(value)) return value;
  for (const part of Object.values(value)) {
    const found = findRecord(part, fits, depth + 1);
    if (found) return found;
  }
  return undefined;
}

const https = (address) => address?.replace(/^(http:)?\/\//, 'https://');

return answer(async () => {
  // A short link has led here, and the address names the post.
  const [, inPath, inQuery] =
    /(?:short-video|fw\/photo)\/([^/?#]+)|[?&]photoId=([^&#]+)/.exec(location.href) ?? [];
  const photoId = PARAMS.photo_id || inPath || inQuery;
  if (!photoId) stop(GONE);

  const state = window.INIT_STATE ?? window.__APOLLO_STATE__;
  // A list of paths beside its hosts marks a set of pictures; this one record decides between
  // atlas and film below.
  const atlas = findRecord(state, (record) => Array.isArray(record.list) && (record.cdn || record.cdnList));
  const { visionVideoDetail: detail } = await ask('visionVideoDetail', DETAIL, {
    photoId,
    page: 'detail',
  }).catch((error) => {
    // The pictures come from the page's own data, so a failed query costs an atlas only some
    // details. A film has to report the failure.
    if (atlas) return {};
    throw error;
  });
  const photo =
    detail?.photo ??
    findRecord(state, ({ caption, coverUrls }) => caption !== undefined && coverUrls) ??
    {};
  // The hosts come in two shapes: plain names in `cdn`, or records in `cdnList` that hold the
  // name.
  const host = atlas && (atlas.cdn?.[0] ?? atlas.cdnList?.[0]?.cdn);
  const cover = photo.coverUrl ?? photo.coverUrls?.[0]?.url;
  const film = atlas ? undefined : (photo.photoUrl ?? photo.mainMvUrls?.[0]?.url);
  return {
    item: {
      photoId,
      title: photo.caption,
      author: detail?.author?.name ?? photo.userName,
      authorId: detail?.author?.id,
      detailUrl: `${HOME}short-video/${photoId}`,
      photoType: atlas ? 'atlas' : 'video',
      publishedAt: photo.timestamp ? new Date(photo.timestamp).toISOString() : undefined,
    },
    media: [
      ...(film ? [{ type: 'video', url: https(film), index: 1 }] : []),
      ...(atlas?.list ?? []).map((path, index) => ({
        type: 'image',
        url: https(path.includes('//') ? path : `//${host}${path}`),
        index: index + 1,
      })),
      ...(cover ? [{ type: 'cover', url: https(cover) }] : []),
    ],
  };
});

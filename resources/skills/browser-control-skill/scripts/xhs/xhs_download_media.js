// xhs_download_media.js: where the film or the pictures of the open note lie.
const PARAMS = {
  note_id: '',
};

/** The sharpest of the forms that play everywhere. */
function findFilm(video) {
  const { h264, h265, av1 } = video?.media?.stream ?? {};
  const forms = [h264, h265, av1].find((found) => found?.length > 0) ?? [];
  const [best] = [...forms].sort((one, other) => other.height - one.height);
  return best?.masterUrl || best?.backupUrls?.[0];
}

return answer(async () => {
  const { video, imageList, type } = plain((await findNote(PARAMS.note_id)).note);
  const film = type === 'video' && findFilm(plain(video));
  if (film) return { media: [{ type: 'video', rawUrl: film }] };
  const media = (imageList ?? []).filter(Boolean).map(({ urlDefault, url, infoList }) => ({
    type: 'image',
    rawUrl: urlDefault || url || infoList?.at(-1)?.url,
  }));
  return { media };
});

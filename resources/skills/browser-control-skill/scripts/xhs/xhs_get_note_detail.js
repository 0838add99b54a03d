// xhs_get_note_detail.js: a note and its figures, from its own page.
const PARAMS = {
  note_id: '',
  xsec_token: '',
};

return answer(async () => {
  // `findNote` stops with a reason when the note can't be read, so `note` can be taken apart
  // without a check.
  const note = plain((await findNote(PARAMS.note_id)).note);
  const { user, interactInfo, imageList, video } = note;
  // A picture without an address keeps its place with `url` undefined, so the order stays that of
  // the note.
  const pictures = (imageList ?? []).map((picture) => ({
    url: picture?.urlDefault || picture?.url || picture?.infoList?.[0]?.url,
  }));
  // A note without a title gets the first line of its text, cut to 60 characters. Figures go
  // through `countOf`: "1.2万" becomes 12000, and a missing one stays undefined instead of 0.
  return {
    note_id: note.noteId,
    title: note.title || note.desc?.split('\n')[0].slice(0, 60),
    author: { nickname: user?.nickname ?? user?.nickName, user_id: user?.userId },
    xsec_token: note.xsecToken || PARAMS.xsec_token,
    url: location.href,
    create_time: note.time,
    cover_url: pictures[0]?.url,
    image_list: pictures,
    ...(note.type === 'video' && video && { video: { poster: pictures[0]?.url } }),
    note_type: note.type,
    liked_count: countOf(interactInfo?.likedCount),
    comment_count: countOf(interactInfo?.commentCount),
    collected_count: countOf(interactInfo?.collectedCount),
    share_count: countOf(interactInfo?.shareCount),
  };
});

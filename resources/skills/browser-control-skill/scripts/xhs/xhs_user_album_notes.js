// xhs_user_album_notes.js: the notes of a board.
const PARAMS = {
  album_id: '',
  limit: 50,
};

return answer(async () => {
  if (!location.pathname.startsWith('/board/')) explainEmpty(PARAMS.album_id ? GONE : NO_INPUT);
  return readList(PARAMS.limit);
});

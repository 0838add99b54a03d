// xhs_user_likes.js: the notes that a user likes, where he shows them.
const PARAMS = {
  user_id: '',
  notes_order: 2,
  limit: 50,
};

return answer(() => readProfile(PARAMS));

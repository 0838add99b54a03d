// xhs_user_posted_notes.js: the notes that a user has published.
const PARAMS = {
  user_id: '',
  notes_order: 0,
  limit: 50,
};

return answer(() => readProfile(PARAMS));

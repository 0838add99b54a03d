// xhs_user_collects.js: the notes that a user has saved, where he shows them.
const PARAMS = {
  user_id: '',
  notes_order: 1,
  limit: 50,
};

return answer(() => readProfile(PARAMS));

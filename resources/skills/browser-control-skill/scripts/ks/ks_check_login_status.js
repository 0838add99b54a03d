// ks_check_login_status.js: whether the user is signed in.
const PARAMS = {};

if (/(^|;\s*)userId=\d+/.test(document.cookie)) return { status: 'success', logged_in: true };
const { userInfo } = await ask('userInfoQuery', USER).catch(() => ({}));
return { status: 'success', logged_in: Boolean(userInfo?.id) };

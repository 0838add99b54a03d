// bilibili_check_login.js: whether the user is signed in.
const PARAMS = {};

const { isLogin } = await ask('/x/web-interface/nav').catch(() => ({}));
return { status: isLogin ? 'logged_in' : 'not_logged_in' };

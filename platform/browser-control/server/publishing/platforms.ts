/**
 * Where articles can go. What stands here follows the sites and changes with them; it was written without an account
 * there, and never tried on the real pages.
 */
export interface PublishingPlatform {
  id: string;
  name: string;
  /** The cookie of who is signed in. */
  signIn: { url: string; name: string };
  /** The editor's address. For "{token}" comes what the site puts into the address of its start page. */
  editor: string;
  startPage?: string;
  /** Where title and text go, as CSS selectors. */
  title: string;
  text: string;
  /** What is pressed, button by button, and by what words or address the site confirms it. */
  draft: Finish;
  /** Absent where the site wants a human for it. */
  direct?: Finish;
}

export interface Finish {
  buttons: string[];
  /** On the page, and not the article's own. */
  words?: RegExp;
  /** The path of the article's address. */
  path?: RegExp;
}

export const PUBLISHING_PLATFORMS: PublishingPlatform[] = [
  {
    id: 'zhihu',
    name: '知乎',
    signIn: { url: 'https://www.zhihu.com/', name: 'z_c0' },
    editor: 'https://zhuanlan.zhihu.com/write',
    title: 'textarea[placeholder*="标题"]',
    text: '.public-DraftEditor-content, .ProseMirror',
    // It saves by itself.
    draft: { buttons: [], words: /草稿已保存/, path: /^\/p\/\d+\/edit/ },
    direct: { buttons: ['发布'], path: /^\/p\/\d+\/?$/ },
  },
  {
    id: 'weixin',
    name: '公众号',
    signIn: { url: 'https://mp.weixin.qq.com/', name: 'slave_sid' },
    startPage: 'https://mp.weixin.qq.com/',
    editor:
      'https://mp.weixin.qq.com/cgi-bin/appmsg?t=media/appmsg_edit_v2&action=edit&isNew=1&type=77&lang=zh_CN&token={token}',
    title: '#title',
    text: '.ProseMirror',
    draft: { buttons: ['保存为草稿'], words: /已保存|保存成功/ },
  },
  {
    id: 'bilibili',
    name: 'B站专栏',
    signIn: { url: 'https://www.bilibili.com/', name: 'SESSDATA' },
    editor: 'https://member.bilibili.com/york/read-editor',
    title: 'textarea[placeholder*="标题"], input[placeholder*="标题"]',
    text: '.ql-editor, .ProseMirror',
    draft: { buttons: ['存草稿'], words: /草稿已?保存|保存成功|已存草稿/ },
    direct: { buttons: ['发布'], words: /发布成功|提交成功|投稿成功/ },
  },
];

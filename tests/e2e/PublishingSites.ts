import { createServer, type Server } from 'node:https';
import type { AddressInfo } from 'node:net';
import { certificate } from '../doubles/certificate';

const SITES = ['*.zhihu.com', '*.bilibili.com', 'mp.weixin.qq.com'];
const SIGN_INS = {
  'www.zhihu.com': 'z_c0',
  'www.bilibili.com': 'SESSDATA',
  'mp.weixin.qq.com': 'slave_sid',
};

interface Manners {
  savesByItself: boolean;
  buttons: string[];
  /** Takes an article and never says so. */
  isSilent?: boolean;
  /** How long it takes to say so. */
  delayMs?: number;
  /** How long its buttons cannot be pressed. */
  busyMs?: number;
}

interface SavedArticle {
  host: string;
  state: string;
  title: string;
  html: string;
}

/**
 * The platforms in small. An editor takes what is pasted by a script of its own, or leaves that to the browser, fetches
 * the pictures to itself, and confirms a draft by words and a publication by the article's address. It keeps one title
 * for all its tabs.
 */
export class PublishingSites {
  readonly manners = {
    'zhuanlan.zhihu.com': { savesByItself: true, buttons: ['发布'] } as Manners,
    'mp.weixin.qq.com': { savesByItself: false, buttons: ['保存为草稿'] } as Manners,
    'member.bilibili.com': { savesByItself: false, buttons: ['存草稿', '发布'] } as Manners,
  };
  readonly saved: SavedArticle[] = [];
  /** The browsers that have brought them, by the name that they go by. */
  readonly readers: string[] = [];
  isWeixinSignedIn = true;
  private server: Server | undefined;

  async start(): Promise<void> {
    const server = createServer(certificate, async (request, response) => {
      const host = request.headers.host ?? '';
      if (request.url === '/save') {
        let body = '';
        for await (const chunk of request) body += chunk;
        this.saved.push({ host, ...JSON.parse(body) });
        this.readers.push(request.headers['user-agent'] ?? '');
      }
      if (host === 'mp.weixin.qq.com' && request.url === '/' && this.isWeixinSignedIn) {
        return response.writeHead(302, { Location: '/home?token=7%2B7' }).end();
      }
      response.writeHead(200, {
        'Content-Type': 'text/html; charset=utf-8',
        'Set-Cookie': `${SIGN_INS[host as keyof typeof SIGN_INS]}=1; Path=/; Max-Age=9999`,
      });
      const isEditor = /^\/(write|york|cgi-bin)/.test(request.url ?? '');
      response.end(isEditor ? this.editor(host) : '<title>Home</title>');
    });
    this.server = server;
    await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  }

  stop(): void {
    this.server?.closeAllConnections();
    this.server?.close();
  }

  /** For a browser that finds them under their names. */
  get browserArgs(): string[] {
    const { port } = this.server!.address() as AddressInfo;
    return [
      `--host-resolver-rules=${SITES.map((name) => `MAP ${name} 127.0.0.1:${port}`).join(',')}`,
      '--ignore-certificate-errors',
    ];
  }

  private editor(host: string): string {
    return `<!doctype html><title>Editor</title>
  <div id="room"></div><div id="said"></div>
  <script>
    const { savesByItself, buttons, isSilent, delayMs = 0, busyMs = 0 } =
      ${JSON.stringify(this.manners[host as keyof typeof this.manners])};
    const send = (state) => fetch('/save', { method: 'POST', body: JSON.stringify({
      state, title: localStorage.title, html: document.querySelector('.ProseMirror').innerHTML }) });
    const press = async (button) => {
      if (isSilent) return;
      await send(button === '发布' ? 'public' : 'draft');
      await new Promise((said) => setTimeout(said, delayMs));
      said.textContent = button === '发布' ? '发布成功' : '草稿已保存';
      if (button === '发布') history.pushState(0, '', '/p/1');
    };
    setTimeout(() => {
      room.innerHTML = '<textarea id="title" placeholder="请输入标题"></textarea>'
        + '<div class="ProseMirror" contenteditable></div>'
        + buttons.map((button) => '<button onclick="press(this.innerText)" disabled>' + button + '</button>').join('');
      setTimeout(() => {
        for (const button of room.querySelectorAll('button')) button.disabled = false;
      }, busyMs);
      title.oninput = () => { localStorage.title = title.value; };
      const text = document.querySelector('.ProseMirror');
      if (savesByItself) text.onpaste = (event) => {
        event.preventDefault();
        text.innerHTML = event.clipboardData.getData('text/html');
      };
      new MutationObserver(() => {
        for (const image of text.querySelectorAll('img[src^="data:"]')) {
          const { length } = image.src;
          setTimeout(() => { image.src = '/taken/' + length; }, 300);
        }
        if (savesByItself) setTimeout(press, 1500, '存草稿');
      }).observe(text, { childList: true });
    }, 500);
  </script>`;
  }
}

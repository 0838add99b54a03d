/*
 * Answers the pages and JSON calls of several social platforms from one encrypted server, with a
 * single map of posts behind them all. A test fills the map through put and may switch isSignedIn;
 * the handlers read both at each request, so a change shows in the next answer. Routes made with
 * the page helper also note their path in opened, while the JSON routes leave no trace there. Each
 * handler shapes the same title and media into the form of its own platform.
 */
import { type Answer, Double, type RecordedRequest } from './kit';

/** A post of any platform. Its figures follow from its id, so that nobody can take those of another for its own. */
interface Post {
  title: string;
  /** Addresses of its files. */
  media: string[];
}

/**
 * The state is put into the page as a global of the window, where a script can read it; without
 * one it is an empty object. The fixed height gives the page room to scroll, which the card list
 * of a profile depends on.
 */
const html = (body: string, state?: object): Answer => ({
  headers: { 'content-type': 'text/html; charset=utf-8' },
  body: `<!doctype html><body style="height: 3000px">${body}
    <script>window.__INITIAL_STATE__ = ${JSON.stringify(state ?? {})}</script>`,
});

/**
 * Reads the last four characters as a hexadecimal number: an id ending in 00ff has 255 likes, one
 * ending in 0100 has 256. Ids that share their last four characters share the figure.
 */
export const likesOf = (id: string) => Number.parseInt(id.slice(-4), 16);

/** The sites of the social platforms, as far as the collectors read them: one server under all their names. */
export class SocialSitesDouble extends Double {
  readonly posts = new Map<string, Post>();
  isSignedIn = true;
  /** What each browser tab shows, in the order in which it was opened. */
  readonly opened: string[] = [];

  constructor() {
    super('social sites', { tls: true });
    // The id is the first group captured by the path pattern, or an empty string where the pattern
    // captures nothing, as for the home page.
    const page = (path: string, answer: (id: string, request: RecordedRequest) => Answer) =>
      this.route('GET', path, (request, [id = '']) => {
        this.opened.push(request.path);
        return answer(id, request);
      });
    page('/(?:favicon.ico)?', () => html('Home'));
    page('/404', () => html('Gone'));
    page('/explore/(\\w+)', (id) => this.note(id));
    page('/user/profile/(\\w+)', (id) => this.profile(id));
    page('/(?:video|short-video|collection)/(\\w+)', () => html('Player'));

    this.route('GET', '/aweme/v1/web/aweme/detail/', ({ query }) => this.awemeDetail(query.aweme_id));
    this.route('GET', '/aweme/v1/web/comment/list/', () => ({
      json: { comments: [{ cid: '1', text: 'Nice', digg_count: 2, user: { nickname: 'Bo' } }], total: 1 },
    }));

    page('/(\\d+)', () => html('Live room'));
    this.route('GET', '/webcast/room/web/enter/', ({ query: { web_rid = '' } }) => {
      const { title, media } = this.posts.get(web_rid) ?? {};
      // A room is live when a post was put under its number: status 2 with the first medium as the
      // stream. Otherwise the status is 4, and title and stream are missing from the JSON.
      const room = { status: title ? 2 : 4, title, stream_url: { flv_pull_url: { HD1: media?.[0] } } };
      return { json: { status_code: 0, data: { data: [room], user: { nickname: 'Ann' } } } };
    });

    this.route('POST', '/graphql', ({ json }) => this.photoDetail(json as GraphQuery));

    // The caller's origin is echoed because browsers reject the wildcard for requests that carry
    // credentials. What answer returns is wrapped as data beside code 0.
    const api = (path: string, answer: (query: Record<string, string>) => unknown) =>
      this.route('GET', path, ({ query, headers }) => ({
        headers: {
          'access-control-allow-origin': headers.origin ?? '*',
          'access-control-allow-credentials': 'true',
        },
        json: { code: 0, data: answer(query) },
      }));
    api('/x/web-interface/nav', () => ({ isLogin: this.isSignedIn, mid: 7 }));
    api('/x/web-interface/view', ({ bvid = '' }) => ({
      bvid,
      title: this.posts.get(bvid)?.title,
      owner: { name: 'Ann', mid: 7 },
      pubdate: 1_700_000_000,
      pages: [1, 2].map((page) => ({ cid: page, page, part: `Part ${page}` })),
    }));
    // The number of media picks the form of the answer. Two give separate streams, the first as
    // film and the second as sound; one gives a single file under durl.
    api('/x/player/playurl', ({ bvid = '' }) => {
      const [film, sound] = this.posts.get(bvid)?.media ?? [];
      const stream = (baseUrl: string | undefined) => ({ id: 80, codecid: 7, bandwidth: 1, baseUrl });
      return sound
        ? { dash: { video: [stream(film)], audio: [stream(sound)] } }
        : { durl: [{ url: film }], quality: 64 };
    });

    // The resolver of share links.
    this.route('POST', '/api/fetch_video_profile', ({ json }) => {
      // The id is whatever follows the last slash of the shared link, so a link ending in /abc
      // finds the post put under abc.
      const id = (json as { url: string }).url.split('/').at(-1) ?? '';
      const post = this.posts.get(id);
      if (!post) return { json: { errCode: 1, errMsg: '链接已失效' } };
      const feedInfo = { description: post.title, h264VideoInfo: { videoUrl: post.media[0] } };
      return { json: { errCode: 0, data: { feedInfo, authorInfo: { nickname: 'Ann' } } } };
    });
  }

  /**
   * Putting an id again replaces its post but keeps its place in the map, and so its place among
   * the cards of a profile.
   */
  put(id: string, title: string, ...media: string[]): void {
    this.posts.set(id, { title, media });
  }

  /**
   * Signed out, every id shows the login box, known or not. Signed in, an unknown id is redirected
   * to /404, and a browser that follows adds that path to opened as well.
   */
  private note(id: string): Answer {
    if (!this.isSignedIn) return html('<div class="login-container">Sign in</div>');
    const post = this.posts.get(id);
    if (!post) return { status: 302, headers: { location: '/404' } };
    const note = {
      noteId: id,
      title: post.title,
      user: { nickname: 'Ann', userId: 'u1' },
      time: 1_700_000_000_000,
      type: 'normal',
      interactInfo: {
        likedCount: String(likesOf(id)),
        commentCount: '1',
        collectedCount: '1.2万',
        shareCount: '0',
      },
      imageList: post.media.map((urlDefault) => ({ urlDefault })),
    };
    const comments = {
      firstRequestFinish: true,
      hasMore: false,
      list: [{ id: 'c1', content: `On ${id}`, userInfo: { nickname: 'Bo' }, subCommentCount: '0' }],
    };
    return html('', { note: { noteDetailMap: { [id]: { note, comments } } } });
  }

  /** Cards that have left the window are taken away. */
  private profile(id: string): Answer {
    if (!this.isSignedIn) return html('<div class="login-container">Sign in</div>');
    // The map holds the posts of all platforms; ids of exactly 24 lowercase hexadecimal digits are
    // taken as the notes of this one. The id here is that of the post and hides the profile's.
    const notes = [...this.posts].filter(([id]) => /^[\da-f]{24}$/.test(id));
    const cards = notes.map(
      ([
        note,
        { title, media },
      ]) => `<section class="note-item"><a href="/user/profile/${id}/${note}?xsec_token=t${note}">
        <img src="${media[0] ?? ''}"></a><span class="title">${title}</span><span class="name">Ann</span></section>`,
    );
    // Four cards count as a row of 100 pixels and 40 are kept at a time: at scrollY 250 the first
    // is number 8 and the last 47, counted from 0. A reader has to collect cards while it scrolls.
    return html(`<main></main><script>
      const cards = ${JSON.stringify(cards)};
      const draw = () => {
        const first = Math.floor(scrollY / 100) * 4;
        document.querySelector('main').innerHTML = cards.slice(first, first + 40).join('');
      };
      addEventListener('scroll', draw);
      draw();
    </script>`);
  }

  private awemeDetail(aweme_id = ''): Answer {
    const post = this.posts.get(aweme_id);
    // The refusal is in the body's status_code, and it comes before the lookup. An unknown post
    // has status_code 0 and a null detail instead.
    if (!this.isSignedIn) return { json: { status_code: 8 } };
    if (!post) return { json: { status_code: 0, aweme_detail: null } };
    // Each picture offers two addresses, and the one that was put comes second.
    const aweme_detail = {
      aweme_id,
      desc: post.title,
      author: { nickname: 'Ann', sec_uid: 's1' },
      create_time: 1_700_000_000,
      statistics: { digg_count: likesOf(aweme_id) },
      images: post.media.map((url) => ({ url_list: ['https://elsewhere.doubles.test/', url] })),
    };
    return { json: { status_code: 0, aweme_detail } };
  }

  /**
   * Any operation other than userInfoQuery is answered as a photo's detail, whether signed in or
   * not. For an unknown id the caption and photoUrl are undefined and so vanish from the JSON.
   */
  private photoDetail({ operationName, variables }: GraphQuery): Answer {
    if (operationName === 'userInfoQuery')
      return { json: { data: { userInfo: this.isSignedIn ? { id: '1' } : null } } };
    const id = variables?.photoId ?? '';
    const post = this.posts.get(id);
    const photo = { id, caption: post?.title, photoUrl: post?.media[0], timestamp: 1_700_000_000_000 };
    return { json: { data: { visionVideoDetail: { author: { id: '1', name: 'Ann' }, photo } } } };
  }
}

interface GraphQuery {
  operationName: string;
  variables?: { photoId?: string };
}

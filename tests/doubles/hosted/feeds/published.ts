/** An article as its feed has it. */
export interface Article {
  title: string;
  /** HTML. */
  content: string;
  /**
   * Empty for the older articles.
   */
  author: string;
  /**
   * Reading time, which the feed server hands on as reading_time.
   */
  minutes: number;
  /** Seconds since the epoch. */
  time: number;
}

/** A feed that stands on the web. */
export interface PublishedFeed {
  /**
   * Part of the feed's address and what its web site is worked out from, so it must be unique and
   * fit for a URL.
   */
  slug: string;
  /**
   * ARTICLES names its feed by this title. A title changed in just one of the two lists leaves the
   * feed without its recent articles, and no error is raised.
   */
  title: string;
  description: string;
  /** Where the reader keeps it from the start; recommended ones that nobody reads yet have none. */
  category?: string;
  /** In the discover catalog. */
  recommended?: { category: string; readers: number };
  format: 'rss' | 'rss-gbk' | 'atom';
  /**
   * Newest first: the discover catalog takes the date of the first one as the last build date.
   */
  articles: Article[];
}

/**
 * The format may be left out and is then rss.
 */
type FeedRow = [
  slug: string,
  title: string,
  description: string,
  category: string | undefined,
  recommended: [category: string, readers: number] | undefined,
  format?: PublishedFeed['format'],
];

/**
 * The position counts as well: it shifts the times and subjects of a feed's articles, so a row put
 * in the middle changes those of the feeds after it.
 */
const FEEDS: FeedRow[] = [
  ['short-films', '海外短片精选', '每天一部值得停下来的短片', 'All', ['影像', 12_840]],
  ['harbour-notes', 'Harbour Notes', 'Small crews, big light', 'All', undefined, 'atom'],
  ['lens-and-light', '镜头与光', '器材只是开始，光才是故事', '影像技术', ['影像', 28_310]],
  ['virtual-stage', '虚拟制片通讯', '棚里的天空、路和风', '影像技术', ['影像', 9_420], 'atom'],
  ['grading-room', '调色间', '五个节点说清一个画面', '影像技术', undefined, 'rss-gbk'],
  ['sound-paper', '声音小报', '听见的和以为听见的', '影像技术', ['声音', 6_205]],
  ['vertical-watch', '竖屏观察', '短剧的数据、套路和例外', '短剧与编剧', ['编剧', 31_070]],
  ['writers-room', '编剧房间', '一场戏为什么非写不可', '短剧与编剧', ['编剧', 17_655], 'atom'],
  ['third-act', '第三幕', '结局以前的事', '短剧与编剧', undefined],
  ['one-minute-ads', '一分钟广告', '好广告不怕短', '广告与品牌', ['广告', 22_190]],
  ['client-letters', '甲方来信', '翻译那些说不清的修改意见', '广告与品牌', undefined],
  ['documentary', '纪录通讯', '在场，并且等待', '纪录与人文', ['影像', 8_730]],
  ['oral-archive', '口述档案', '普通人的一个下午', '纪录与人文', undefined, 'atom'],
  ['far-hills', '远山杂志', '慢的东西', '纪录与人文', undefined],
  ['foley-diary', '拟音日记', '用厨房里的东西录一场雨', undefined, ['声音', 3_918], 'rss-gbk'],
  ['type-in-motion', '会动的字', '片头、字幕和标题设计', undefined, ['广告', 5_340]],
  ['stage-door', 'Stage Door', 'Dialogue, beats and second drafts', undefined, ['编剧', 4_102], 'atom'],
];

/** Of the last day: feed, hours ago, minutes to read, title, text, and what the picture shows, if there is one. */
const ARTICLES: [string, number, number, string, string, string?][] = [
  [
    '虚拟制片通讯',
    0,
    9,
    '一面 LED 墙拍完整部公路片：小剧组的虚拟制片账本',
    '三天棚期，二十六段背景，没有一次转场。导演把预算表摊在桌上：最贵的不是屏幕，是提前两周画好的天空。',
    '黄昏的公路',
  ],
  [
    '竖屏观察',
    0,
    6,
    '拆了两百部短剧的前三秒，开头其实只有五种',
    '被认错、被打断、被退回的礼物……我们按“谁先开口”重新分类，发现留人最久的一种几乎没有台词。',
    '夜晚的街',
  ],
  [
    '编剧房间',
    1,
    4,
    '反派为什么要先赢一次',
    '如果第一集结束时反派没有拿到任何东西，观众就不知道主角会失去什么。让他赢，赢得体面，赢得让人短暂地站到他那边；之后每一场戏才有价钱可谈。我们找来三部短剧的分场表，把反派得手的那一场用红笔圈出来：它们都出现在全剧的前十分之一，都发生在主角以为自己安全的地方，而且没有一场是靠运气赢的。',
  ],
  [
    '纪录通讯',
    2,
    12,
    '跟拍灯塔看守人三年，最后一晚他请我关掉摄影机',
    '他说有些光不是给人看的。我关了机，坐在旋转的光里听完了那段录音。',
    '夜里的灯塔',
  ],
  ['一分钟广告', 2, 1, '山月香氛秋日焕新，前一百名点击领取试用装', '限时优惠，仅此三天。', '茶杯'],
  [
    '一分钟广告',
    3,
    5,
    '把桃子拍得像珠宝：十五秒果汁短片的布光图',
    '两盏灯，一张描图纸，一把刷了甘油的牙刷。摄影师画出了每一滴水的位置。',
    '日出时的树',
  ],
  [
    '镜头与光',
    4,
    7,
    '梯田只亮二十分钟：航拍怎样排一张日落时刻表',
    '从倒推电池开始，到给每一块水田编号。附可以直接照抄的分钟表。',
    '黄昏的山',
  ],
  [
    '声音小报',
    5,
    8,
    '锅开的声音是塑料袋做的：美食片拟音手记',
    '真的汤录出来像下雨。拟音师带了四种塑料袋、半碗米和一只旧热水袋进棚。',
    '一杯热茶',
  ],
  [
    'Harbour Notes',
    6,
    6,
    'How a three-person crew lit an entire harbour with one lantern and a borrowed fishing boat',
    'The tide decided the schedule, the fog did the rest. A diagram of every position is at the end.',
    'harbour in fog',
  ],
  [
    '第三幕',
    8,
    10,
    '观众在第几分钟看手机？一家影院记了整整一年',
    '放映员在最后一排数屏幕的光。曲线有两个高峰，都不在你以为的地方。',
    '夜晚的城',
  ],
  [
    '甲方来信',
    9,
    3,
    '“再大气一点”到底是什么意思',
    '我们请六位品牌负责人各自解释了这句话。四个人说的是留白，一个人说的是字号，还有一个人承认，他只是想再看一版。把这句话翻译成可以执行的修改意见，其实只要多问三个问题：和谁比、在哪里看、看几秒。',
  ],
  [
    '调色间',
    11,
    7,
    '把沙漠调成薄荷色：一支汽水短片的五版方案',
    '客户选了第一版，观众记住了第四版。调色师把五个节点树都放了出来。',
    '沙漠',
  ],
  [
    '海外短片精选',
    12,
    5,
    '纸狐狸走了一百二十层：一部定格短片的分层表',
    '每一层森林都是一张可以单独移动的卡纸，最远的一层只动了两毫米。',
    '清晨的树林',
  ],
  [
    '口述档案',
    15,
    14,
    '茶馆老板记得每一位没有付钱的客人',
    '四十年的账本里没有名字，只有坐过的位置。',
    '茶馆里的杯',
  ],
  [
    '镜头与光',
    20,
    6,
    '大雾没有停机：把坏天气写进剧本的四个剧组',
    '原计划的晴天戏被改成了告别，后来成了全片的海报。',
    '大雾里的房屋',
  ],
  [
    '竖屏观察',
    22,
    5,
    '一条红绸撑起三十集：低成本古装短剧的美术减法',
    '没有宫殿，只有一块布、一盏侧灯和二十七种打结的方法。',
    '夜里的楼',
  ],
  ['远山杂志', 26, 9, '画山的人不看山', '他每天对着白墙坐两个小时，然后只画一笔。', '雾中的山'],
];

/**
 * As many as there are WEEKS, so a feed goes through all of them once without repeating one.
 */
const SUBJECTS = [
  '一场没有对白的戏',
  '借来的窗光',
  '第二稿删掉的十分钟',
  '雨夜外景的备用方案',
  '三个人的剧组怎样分工',
  '被观众记住的配角',
  '把预算花在看不见的地方',
  '片尾字幕里的名字',
  '一支长镜头的排练表',
  '声音先于画面',
  '道具自己会说话',
  '拍完以后的那一天',
];

const HOUR = 3600;
/** Every feed has an older article for each of so many weeks. */
const WEEKS = 12;

/** All feeds, with articles up to this hour; pictures lie below `picturesUrl`. */
export function publishedFeeds(picturesUrl: string, now = Math.floor(Date.now() / 1000)): PublishedFeed[] {
  return FEEDS.map(([slug, title, description, category, recommended, format = 'rss'], index) => {
    // The position in minutes keeps articles of the same hour apart. The feeds at 3 and 6 both
    // have one from 0 hours ago; they come out 3 and 6 minutes old, which gives them a fixed
    // order.
    const fresh = ARTICLES.filter(([feed]) => feed === title).map(
      ([, hours, minutes, headline, text, scene], place): Article => ({
        title: headline,
        content: articleHtml(text, scene && `${picturesUrl}/${encodeURIComponent(scene)}.png`),
        author: '许听澜',
        minutes,
        time: now - hours * HOUR - (index + place) * 60,
      }),
    );
    // The newest of these is at least 30 hours old, and the oldest in ARTICLES is 26 hours and a
    // few minutes, so both parts can be joined without sorting. For the feed at 2, week 1 lies 30
    // + 168 + 2 = 200 hours back.
    const old = Array.from({ length: WEEKS }, (_, week): Article => {
      // Steps of five keep neighbouring feeds from having the same subject in the same week: in
      // week 0 the feeds at 0, 1, 2 and 3 start at subjects 0, 5, 10 and 3.
      const subject = SUBJECTS[(week + index * 5) % SUBJECTS.length]!;
      const text = `这一期只谈一件事：${subject}。我们问了七位同行，得到了八种答案。`;
      // The issues count down from 120 to 109 as they get older. Weeks 0, 3, 6 and 9 have no
      // picture, so articles without one occur in every feed; the minutes run from 3 to 9.
      return {
        title: `第 ${120 - week} 期：${subject}`,
        content: articleHtml(
          text,
          week % 3 ? `${picturesUrl}/${encodeURIComponent(subject)}.png` : undefined,
        ),
        author: '',
        minutes: 3 + (week % 7),
        time: now - (30 + week * 7 * 24 + index) * HOUR,
      };
    });
    // Turns the pair into an object and leaves undefined as it is, which is how the catalog knows
    // what to leave out.
    const shown = recommended && { category: recommended[0], readers: recommended[1] };
    return { slug, title, description, category, recommended: shown, format, articles: [...fresh, ...old] };
  });
}

/**
 * The text is inserted as HTML without escaping, so it must not hold stray markup. What follows it
 * is the same in all articles, so a search for a word from that part finds every one of them. One
 * link is relative and one absolute, which gives a reader both kinds to deal with.
 */
function articleHtml(text: string, picture: string | undefined): string {
  return `${picture ? `<p><img src="${picture}" alt=""></p>` : ''}<p>${text}</p>
<h2>先定时间，再定地点</h2>
<p>同一段路，清晨和傍晚是两套背景。<a href="/archive">往期</a>里有一张可以照抄的<a href="https://example.com/table">时间表</a>。</p>
<ul><li>留半天只拍车窗上的反光，后期补不出来。</li><li>让录音师第一天就进棚。</li></ul>
<blockquote><p>最贵的不是屏幕，是你必须提前两周决定天空的颜色。</p></blockquote>`;
}

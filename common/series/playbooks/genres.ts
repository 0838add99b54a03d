/*
 * Keeps the table of built-in genres in a short form and expands an entry into the full playbook
 * record. An entry states its own texts, line length and cast, and may leave out whatever matches
 * the common values; toPlaybook supplies those. The playbook index maps the table through
 * toPlaybook and then validateGenrePlaybook while its module loads, so an entry that breaks a rule
 * there makes the import itself throw. Table order carries through to the id list built from it.
 */
import type {
  BeatTemplateEntry,
  CharacterCountRecommendation,
  DialogueRules,
  GenrePlaybook,
} from './GenrePlaybook';

/** What a genre says in its own way; the rest is the common playbook. */
interface Genre {
  /**
   * Serves as the record key, the playbook id and the wizard_value, so it has to be unique and not
   * empty. With a duplicate, the later entry would replace the earlier one in the lookup tables
   * without an error. The ids "urban-romance" and "custom" are also named by constants in the
   * playbook index and must change together with them.
   */
  id: string;
  /**
   * Shown as the genre's display name, except for "custom", where resolveGenreLabel returns the
   * name the user typed and throws if it is blank.
   */
  label: string;
  label_en: string;
  /**
   * Episode length, 90 when left out. Beat ratios and shot density scale with it: at 75 seconds a
   * beat of 0.08 lasts 6 seconds, at 90 it lasts 7.2.
   */
  seconds?: number;
  /**
   * Becomes logline_guidance, which validation requires to be non-empty.
   */
  logline: string;
  /**
   * Replaces the common beats as a whole; nothing is merged by id, so a list given here must cover
   * the full episode. Each list in the table runs cold_open, setup, escalation, cliffhanger, and
   * its ratios add up to 1, for example 0.05 + 0.15 + 0.45 + 0.35. Validation only asks that the
   * list is not empty, so keep that sum by hand when changing a ratio. Ids may differ from the
   * common ones, as "sweet_escalation" does, while the role stays within BeatRole.
   */
  beats?: BeatTemplateEntry[];
  /**
   * Has no common value, so each genre must choose; the table stays between 14 and 18, and
   * validation requires a number above zero.
   */
  charsPerLine: number;
  /**
   * Falls back to 6; the suspense genre lowers it to 5.
   */
  promptWords?: number;
  /**
   * Giving this drops the default permission for inner monologue, because the two are alternatives
   * and are not merged. The sweet romance entry, for instance, ends up with
   * playful_banter_encouraged and without inner_monologue_allowed. To keep both, list both here.
   * It is spread last, so it can also override the line limits and the reaction shot rule.
   */
  dialogue?: Partial<DialogueRules>;
  /**
   * Least and most shots per 60 seconds, not per episode. The common [12, 16] means 18 to 24 shots
   * in a 90-second episode, and [14, 20] means 21 to 30.
   */
  shots?: [number, number];
  /**
   * Replaces the common four types entirely, so repeat those that should remain. An empty list is
   * not treated as left out: it is passed on and validation rejects it.
   */
  shotTypes?: string[];
  /**
   * One per episode unless stated. A zero would survive the fallback and then fail validation,
   * which needs at least 1.
   */
  heroMoments?: number;
  /**
   * The tuple makes the compiler insist on exactly three, a tighter rule than the run-time check,
   * which accepts any non-empty list.
   */
  anchors: [string, string, string];
  /**
   * Left out, the characters' dialogue carries the sound; only the suspense entry adds a narrator.
   */
  audio?: GenrePlaybook['audio_architecture_default'];
  /**
   * Passed on unchanged, so it must meet the validated range itself: min at least 1, max no lower
   * than min, and at least one lead. The antagonist count is optional and unchecked; only the
   * revenge entry sets it.
   */
  cast: CharacterCountRecommendation;
  /**
   * Four questions, put to a finished episode, that become review_focus.
   */
  review: [string, string, string, string];
}

/**
 * Used by each genre without beats of its own. The ratios add up to 1, so a 90-second episode
 * splits into 7.2, 13.5, 37.8 and 31.5 seconds. Those genres' playbooks all hold this very array
 * rather than a copy, so changing it in place at run time would change every one of them.
 */
const COMMON_BEATS: BeatTemplateEntry[] = [
  {
    id: 'hook',
    ratio: 0.08,
    role: 'cold_open',
    note: '前 3 秒直接抛出冲突、反差或悬念，不铺垫、不自我介绍；开场写法见 opening-rules.md。',
  },
  {
    id: 'setup',
    ratio: 0.15,
    role: 'setup',
    note: '用一两个镜头交代谁想要什么、谁在拦着，信息放进动作和对白，不靠旁白解释。',
  },
  {
    id: 'escalation',
    ratio: 0.42,
    role: 'escalation',
    note: '压力一层高过一层，每 15 秒左右给一次情绪回报或反转；爽点类型与强度见 satisfaction-matrix.md。',
  },
  {
    id: 'cliffhanger',
    ratio: 0.35,
    role: 'cliffhanger',
    note: '本集小结果落地后立刻掀开更大的问题，停在答案揭晓的前一刻；集尾钩子写法见 hook-design.md。',
  },
];

/** In the order in which lists offer them. */
export const GENRES: Genre[] = [
  {
    id: 'urban-romance',
    label: '都市情感',
    label_en: 'Urban Romance',
    logline: '写清两个人各自的现实困境，以及是什么事逼得他们不得不靠近。一句话里既要看见心动，也要看见代价。',
    beats: [
      {
        id: 'hook',
        ratio: 0.05,
        role: 'cold_open',
        note: '从关系里最难堪的一刻切入：当众被拒、撞破秘密、分手现场，第一句台词就带情绪。',
      },
      {
        id: 'setup',
        ratio: 0.15,
        role: 'setup',
        note: '借职场、合租、家庭聚餐等日常场面交代身份差和旧账，让观众一眼看懂谁在躲谁。',
      },
      {
        id: 'escalation',
        ratio: 0.45,
        role: 'escalation',
        note: '靠近与误会交替推进，每靠近一步都让其中一人多付出一点；关键情绪交给眼神、停顿和小动作。',
      },
      {
        id: 'cliffhanger',
        ratio: 0.35,
        role: 'cliffhanger',
        note: '停在即将说破、即将被撞见或第三个人推门进来的瞬间，让观众替他们着急。',
      },
    ],
    charsPerLine: 18,
    anchors: [
      '男女主的发型、妆容和通勤装在同一集内不变，换装必须有剧情交代。',
      '住处与办公室的陈设、窗的方位和灯光色温在每次出现时保持一致。',
      '戒指、围巾、旧照片等情感信物的款式与佩戴位置逐镜一致。',
    ],
    cast: { min: 2, max: 4, leads: 2 },
    review: [
      '两位主角的关系在本集末尾是否与开头不同？',
      '误会是否有可信的理由，而不是一句话就能说开？',
      '情绪转折处是否给了对方的反应镜头？',
      '结尾是否停在一个具体的选择或被发现的危险上？',
    ],
  },
  {
    id: 'ceo-romance',
    label: '霸道总裁',
    label_en: 'CEO Romance',
    logline:
      '写清身份悬殊的两人因哪一份契约、误会或旧恩绑在一起，再点出他唯独对她破例的理由。权力差要大，她的底线也要清楚。',
    charsPerLine: 16,
    anchors: [
      '总裁的西装颜色、腕表和发型固定，女主的朴素造型与之形成稳定反差。',
      '总裁办公室、专车和宅邸的材质与冷色灯光前后一致。',
      '随行助理、保镖的人数与着装在同一场戏内不变。',
    ],
    cast: { min: 2, max: 4, leads: 2 },
    review: [
      '男主的强势是否始终有分寸，没有越过尊重与安全的底线？',
      '女主是否靠自己的判断推动了至少一次情节？',
      '本集是否有一次当众护短或身份揭示的爽点？',
      '两人的地位差是否通过场面和他人反应表现，而不是自我介绍？',
    ],
  },
  {
    id: 'sweet-pet',
    label: '甜宠',
    label_en: 'Sweet Romance',
    seconds: 75,
    logline:
      '写出一对性格反差鲜明的人，以及他们每天都会碰上的相处由头。冲突要小而具体，甜点要看得见、学得来。',
    beats: [
      {
        id: 'hook',
        ratio: 0.08,
        role: 'cold_open',
        note: '用一个意外的亲近开场：摔进怀里、认错人、被当场抓包，笑点与心动同时到位。',
      },
      {
        id: 'setup',
        ratio: 0.17,
        role: 'setup',
        note: '摆出本集的小目标或小赌约，让两人不得不待在同一个空间里。',
      },
      {
        id: 'sweet_escalation',
        ratio: 0.45,
        role: 'escalation',
        note: '至少安排三次递进的甜点：照顾、吃醋、偏爱，每次都落在一个可拍的动作上，不靠表白台词堆糖。',
      },
      {
        id: 'micro_cliffhanger',
        ratio: 0.3,
        role: 'cliffhanger',
        note: '用一个轻巧的悬念收尾：将吻未吻、消息发错、家长敲门，紧张但不虐。',
      },
    ],
    charsPerLine: 16,
    dialogue: { playful_banter_encouraged: true },
    shots: [12, 15],
    shotTypes: ['MCU', 'TWO_SHOT', 'OTS', 'REACTION'],
    anchors: [
      '两人的身高差、发色和日常穿搭配色固定，同框时一眼可辨。',
      '画面保持明亮柔和的暖色光，不出现突兀的阴冷场景。',
      '情侣物件、宠物或甜品等标志性元素的外形逐镜一致。',
    ],
    cast: { min: 2, max: 3, leads: 2 },
    review: [
      '本集是否至少有三个能单独截出来传播的甜点？',
      '打情骂俏是否符合两人性格，而不是谁说都行的俏皮话？',
      '矛盾是否在本集内化解或变甜，没有拖成虐恋？',
      '结尾是否让人带着笑意想看下一集？',
    ],
  },
  {
    id: 'rebirth',
    label: '重生穿越',
    label_en: 'Rebirth / Isekai',
    logline:
      '写清主角前世或原本世界里最大的遗憾，以及他带着什么先知或技能回到哪个关键时刻。先知要有用，也要有失灵的时候。',
    charsPerLine: 18,
    anchors: [
      '主角重生前后的年龄感、发型和气质各有一套固定设定，不能混用。',
      '前世闪回统一使用同一种色调或画面质感，与当下清楚区分。',
      '标明时间的道具（日历、手机、报纸、服饰）符合所处年代。',
    ],
    cast: { min: 2, max: 5, leads: 1 },
    review: [
      '观众能否在开头分清前世与今生？',
      '主角是否用先知改变了一件具体的事？',
      '改变过去是否带来了新的、意料之外的麻烦？',
      '时间线上的年龄、事件顺序和人物所知是否前后对得上？',
    ],
  },
  {
    id: 'war-god-return',
    label: '战神归来',
    label_en: 'War God Returns',
    logline:
      '写清主角隐藏的真实身份、他回来要守护的人，以及当下谁在羞辱他们。低谷要足够低，身份揭开时才有分量。',
    charsPerLine: 14,
    shots: [14, 18],
    shotTypes: ['MCU', 'LOW_ANGLE', 'REACTION', 'INSERT'],
    heroMoments: 2,
    anchors: [
      '主角的旧外套、伤疤和身份信物的位置与样式固定。',
      '旧部与随从的制服、徽章和队列形式统一。',
      '揭示身份时的低机位与逆光用法保持同一套视觉语言。',
    ],
    cast: { min: 2, max: 5, leads: 1 },
    review: [
      '受辱与反击是否成对出现，没有只憋屈不释放？',
      '身份是否分层揭示，而不是一次说完？',
      '围观者的态度反转是否有清楚的反应镜头？',
      '主角出手是否因为要守护的人，而不只是为了炫耀？',
    ],
  },
  {
    id: 'palace',
    label: '古装宫廷',
    label_en: 'Palace Intrigue',
    logline:
      '写清主角在宫中的位份、她必须保住的人或秘密，以及最先要她命的那道规矩。每一步赢都要欠下新的人情或仇怨。',
    charsPerLine: 16,
    anchors: [
      '每位人物的发髻、钗环和服色与位份对应，晋降之前不得改变。',
      '宫殿的匾额、帘幔和烛光色调按场所固定。',
      '圣旨、玉佩、药碗等关键物件的形制逐镜一致，不出现现代物品。',
    ],
    cast: { min: 3, max: 6, leads: 2 },
    review: [
      '称谓、礼数与位份高低是否一致？',
      '计谋的因果能否让观众不靠解释看懂？',
      '主角是否以智取胜，而不是全靠他人搭救？',
      '本集结束时权力天平是否发生了移动？',
    ],
  },
  {
    id: 'underdog-rise',
    label: '励志逆袭',
    label_en: 'Underdog Rise',
    logline:
      '写清主角起点有多低、谁断言他不行，以及他手里唯一的本事或机会。目标要能用一个看得见的结果来衡量。',
    charsPerLine: 18,
    anchors: [
      '主角的穿着随阶段逐步变化，同一阶段内保持不变。',
      '工作场所（摊位、车间、训练场）的陈设随进展增添，已有的不凭空消失。',
      '代表初心的旧物始终以同一外观出现。',
    ],
    cast: { min: 2, max: 5, leads: 1 },
    review: [
      '本集的进步是否来自主角的努力或选择？',
      '看不起他的人是否得到了具体的回应？',
      '困难是否真实可信，没有靠巧合解决？',
      '观众能否说出主角离目标又近了多少？',
    ],
  },
  {
    id: 'family-ethics',
    label: '家庭伦理',
    label_en: 'Family Ethics',
    logline:
      '写清一家人为哪件具体的事撕破脸：房子、老人、孩子或钱。每个人都要有自己的道理，主角夹在中间必须作出选择。',
    charsPerLine: 16,
    anchors: [
      '家庭成员的年龄差、称呼和相貌特征前后统一。',
      '家中客厅、餐桌与卧室的布局固定，座位关系体现亲疏。',
      '房产证、病历、存折等争执的由头在各镜头中外观一致。',
    ],
    cast: { min: 3, max: 6, leads: 2 },
    review: [
      '冲突双方是否各有站得住的理由？',
      '争吵是否推进了事情，而不是重复同样的指责？',
      '老人与孩子的处境是否得到尊重，没有沦为工具？',
      '结尾的选择是否能引起观众站队讨论？',
    ],
  },
  {
    id: 'cute-baby',
    label: '萌宝',
    label_en: 'Cute Baby / Secret Child',
    logline:
      '写清孩子的身世秘密、他最想替大人办成的一件事，以及父母为什么还不能相认。孩子机灵但仍是孩子，大人的感情线才是主线。',
    charsPerLine: 14,
    anchors: [
      '孩子的年龄、身高比例、发型和标志性小物固定不变。',
      '亲子之间的相似特征（眼睛、酒窝、胎记）在每个近景中保持一致。',
      '多个孩子同框时服装颜色各不相同且始终对应本人。',
    ],
    cast: { min: 3, max: 5, leads: 2 },
    review: [
      '孩子的言行是否符合年龄，聪明而不世故？',
      '孩子是否始终处在安全、被保护的情境里？',
      '身世线索本集是否向前推进了一步？',
      '笑点与泪点是否都落在亲子互动上？',
    ],
  },
  {
    id: 'suspense-twist',
    label: '悬疑探案',
    label_en: 'Suspense Mystery',
    logline:
      '写清一桩不合常理的案子、查案人非查不可的私人理由，以及最大的那条误导。答案要能从已经给出的线索里推出来。',
    beats: [
      {
        id: 'hook',
        ratio: 0.1,
        role: 'cold_open',
        note: '先给出一个无法解释的画面或一句前后矛盾的证词，不交代背景。',
      },
      {
        id: 'setup',
        ratio: 0.15,
        role: 'setup',
        note: '明确本集要回答的一个问题，列出在场的人与各自的隐瞒，把关键线索藏在不起眼的物件里。',
      },
      {
        id: 'investigation',
        ratio: 0.4,
        role: 'escalation',
        note: '每条新线索都推翻上一个判断；让观众和查案人同时看到证据，误导靠角度，不靠隐瞒。',
      },
      {
        id: 'twist_cliffhanger',
        ratio: 0.35,
        role: 'cliffhanger',
        note: '用一个早已出现过的细节完成反转，随即抛出它引出的更危险的问题。',
      },
    ],
    charsPerLine: 16,
    promptWords: 5,
    dialogue: { subtext_preferred: true },
    shots: [14, 20],
    shotTypes: ['MCU', 'POV', 'INSERT', 'WIDE', 'DUTCH'],
    anchors: [
      '证物的形状、破损和摆放位置在各镜头中完全一致，它们就是线索。',
      '案发现场的门窗、光源方向和时间（钟表、天色）前后对应。',
      '嫌疑人的惯用手、伤痕和衣着细节不得在无交代时改变。',
    ],
    audio: 'narrator_plus_characters',
    cast: { min: 3, max: 6, leads: 1 },
    review: [
      '反转所依据的线索是否在此前的画面里出现过？',
      '每个嫌疑人的动机与时间线能否对上？',
      '台词是否留有弦外之音，没有把推理全部说破？',
      '本集提出的问题是否得到了部分回答，并带出新的疑点？',
    ],
  },
  {
    id: 'soft-scifi',
    label: '软科幻',
    label_en: 'Soft Sci-Fi',
    logline:
      '只设一条与现实不同的规则，写清它如何改变一个普通人最在乎的关系。技术用一句话讲明白，重点放在它的代价上。',
    charsPerLine: 18,
    anchors: [
      '虚构设备的外形、界面颜色和发光方式始终一致。',
      '未来元素只出现在设定允许的地方，其余环境保持当代质感。',
      '规则生效时的视觉信号（光、声、色偏）每次相同。',
    ],
    cast: { min: 2, max: 4, leads: 1 },
    review: [
      '科幻规则是否前后一致，没有为了情节临时改动？',
      '不懂技术的观众能否在 10 秒内明白设定？',
      '设定是否逼出了一个情感上的两难？',
      '结尾的新情况是否由同一条规则推导而来？',
    ],
  },
  {
    id: 'apocalypse-rebirth',
    label: '末日重生',
    label_en: 'Apocalypse Rebirth',
    logline:
      '写清末日何时以什么形式降临、主角前世死于谁手，以及他重来后第一件要囤、要救或要舍弃的。倒计时必须贯穿全剧。',
    charsPerLine: 14,
    shots: [14, 18],
    shotTypes: ['MCU', 'WIDE', 'REACTION', 'INSERT'],
    heroMoments: 2,
    anchors: [
      '末日前后的城市景象各有固定色调，破坏程度只增不减。',
      '安全屋的结构、物资数量和防御设施随剧情累计变化。',
      '主角的装备、伤口和衣物磨损逐集延续。',
    ],
    cast: { min: 2, max: 5, leads: 1 },
    review: [
      '倒计时或生存压力是否在本集明确出现？',
      '物资、人数与伤情是否与上一集对得上？',
      '主角的冷酷选择是否有前世的教训作支撑？',
      '灾难场面是否服务于人物抉择，避免血腥堆砌？',
    ],
  },
  {
    id: 'comedy',
    label: '喜剧',
    label_en: 'Comedy',
    logline:
      '写清一个认真到离谱的人，和一个偏偏容不下他这份认真的处境。笑点来自人物的执念，而不是随口的段子。',
    charsPerLine: 14,
    shots: [14, 18],
    anchors: [
      '每个人物的标志性造型和口头禅固定，夸张程度保持同一尺度。',
      '反复出现的笑料道具外形不变，方便观众认出回扣。',
      '画面明快、景别干净，笑点所在的主体始终清楚可见。',
    ],
    cast: { min: 2, max: 5, leads: 2 },
    review: [
      '第一个笑点是否在前 5 秒内出现？',
      '包袱是否先铺后抖，并至少有一次回扣？',
      '笑料是否来自人物性格，没有取笑弱势群体？',
      '包袱之后是否留出了反应镜头和停顿？',
    ],
  },
  {
    id: 'custom',
    label: '自定义',
    label_en: 'Custom',
    logline:
      '以创建项目时填写的题材名称和故事梗概为准，从中提炼主角、目标、阻力与代价。题材惯例不明确时，先保证冲突清楚、每集有钩子。',
    charsPerLine: 18,
    anchors: [
      '主要人物的外貌、发型和服装以角色档案为准，逐镜一致。',
      '主要场景的布局、光线和色调以场景档案为准，前后一致。',
      '题材特有的标志性道具与符号一经出现，外形不再改变。',
    ],
    cast: { min: 2, max: 5, leads: 2 },
    review: [
      '本集内容是否符合所填题材与故事梗概？',
      '主角在本集是否有明确的目标和阻力？',
      '开场 3 秒是否足以让人停下来看？',
      '结尾是否留下了必须看下一集的问题？',
    ],
  },
  {
    id: 'revenge',
    label: '复仇爽剧',
    label_en: 'Revenge Drama',
    logline:
      '写清主角被谁夺走了什么、她掌握了哪张底牌，以及复仇名单上的第一个人。每一次反击都要让对手付出看得见的代价。',
    beats: [
      {
        id: 'hook',
        ratio: 0.08,
        role: 'cold_open',
        note: '从仇人最得意的场面开始，让主角以对方想不到的身份出现。',
      },
      {
        id: 'setup',
        ratio: 0.12,
        role: 'setup',
        note: '用一个闪回或一件旧物点明当年的亏欠，随即亮出本集要讨回的那一笔。',
      },
      {
        id: 'escalation',
        ratio: 0.4,
        role: 'escalation',
        note: '对手步步紧逼，主角看似落入下风，每一步其实都在收网；让观众比仇人早知道一点。',
      },
      {
        id: 'payoff_cliffhanger',
        ratio: 0.4,
        role: 'cliffhanger',
        note: '当众兑现本集的反击，给足仇人失态和旁人倒戈的镜头，再让更大的幕后人露出一角。',
      },
    ],
    charsPerLine: 14,
    dialogue: { confrontational_lines_preferred: true },
    shots: [14, 18],
    shotTypes: ['MCU', 'LOW_ANGLE', 'REACTION', 'INSERT'],
    heroMoments: 2,
    anchors: [
      '主角受害前后的造型各成一套，复仇阶段的标志色贯穿始终。',
      '仇人的身份象征（座驾、首饰、头衔牌）随其失势逐步减少，不会复原。',
      '证据类道具（录音、合同、照片）的外观在各集保持一致。',
    ],
    cast: { min: 2, max: 5, leads: 1, antagonists: 1 },
    review: [
      '本集是否兑现了一次完整的反击，而不只是放狠话？',
      '仇人受到的惩罚是否与其过错相称？',
      '反击的手段是否有前面的布局作铺垫？',
      '本集结束时复仇名单或真相是否推进了一步？',
    ],
  },
];

/**
 * Expands without checking: callers pass the result to validateGenrePlaybook. Lists and the cast
 * object are handed over by reference, so the playbook shares them with its table entry and should
 * be treated as read-only.
 */
export function toPlaybook(genre: Genre): GenrePlaybook {
  // The fallbacks use ?? so that only a left-out value gets the common one; an explicit 0 goes
  // through and is caught by validation. Aspect ratio and the reaction shot are written in
  // directly, and the former is the one value validation accepts.
  return {
    id: genre.id,
    label: genre.label,
    label_en: genre.label_en,
    wizard_value: genre.id,
    episode_duration_sec_default: genre.seconds ?? 90,
    aspect_ratio_default: '9:16',
    logline_guidance: genre.logline,
    beat_template: genre.beats ?? COMMON_BEATS,
    dialogue_rules: {
      max_chars_per_line: genre.charsPerLine,
      max_words_per_video_prompt_line: genre.promptWords ?? 6,
      reaction_shot_required: true,
      ...(genre.dialogue ?? { inner_monologue_allowed: true }),
    },
    storyboard_density: {
      shots_per_60s: genre.shots ?? [12, 16],
      preferred_shot_types: genre.shotTypes ?? ['MCU', 'OTS', 'TWO_SHOT', 'REACTION'],
      hero_moment_per_episode_min: genre.heroMoments ?? 1,
    },
    consistency_anchors: genre.anchors,
    audio_architecture_default: genre.audio ?? 'character_dialogue',
    character_count_recommendation: genre.cast,
    review_focus: genre.review,
  };
}

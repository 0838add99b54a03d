import { isEnglish } from './Talk';

/** One moment of a film, as the script tells it. */
export interface Beat {
  scene: string;
  /** What the camera sees. */
  picture: string;
  camera: string;
  line: string;
  speaker: string;
  sound: string;
}

/** One day around anything: a lighthouse, a coffee shop, an old tree. */
const day = (subject: string): Beat[] => [
  {
    scene: `雾里的${subject}`,
    picture: `清晨大雾，${subject}只剩一个影子`,
    camera: '远景，缓慢推近',
    line: '天还没亮。',
    speaker: '旁白',
    sound: '清晨的风',
  },
  {
    scene: '第一道光',
    picture: `日出，第一道光落在${subject}上`,
    camera: '中景，缓慢右移',
    line: '第一道光，先找到它。',
    speaker: '旁白',
    sound: '—',
  },
  {
    scene: '路过的人',
    picture: `白天，有人走到${subject}前停下，抬头看`,
    camera: '中景，固定',
    line: '有人停下来，看了很久。',
    speaker: '旁白',
    sound: '—',
  },
  {
    scene: '傍晚的雨',
    picture: `傍晚下起雨，${subject}还在原处`,
    camera: '全景，缓慢左移',
    line: '下雨了，它还在。',
    speaker: '旁白',
    sound: '雨落在地上',
  },
  {
    scene: '夜里的灯',
    picture: `夜里，${subject}亮起一盏灯`,
    camera: '远景，缓慢拉远',
    line: '你回头的时候，灯亮着。',
    speaker: '旁白',
    sound: '—',
  },
];

/** A scene of two people who wait at a harbour. */
const drama = (): Beat[] => [
  {
    scene: '码头·夜·外',
    picture: '雨夜的码头，林夏一个人撑着伞，船不见了',
    camera: '全景，缓慢推近',
    line: '最后一班船，你答应过我。',
    speaker: '林夏',
    sound: '雨落在地上',
  },
  {
    scene: '码头·夜·外',
    picture: '雨夜，沈舟从灯塔下走来，两个人隔着雨',
    camera: '中景，缓慢左移',
    line: '船不来了。',
    speaker: '沈舟',
    sound: '—',
  },
  {
    scene: '码头·夜·外',
    picture: '雨夜的码头，林夏撑着伞，看着他的背影',
    camera: '近景，固定',
    line: '那你在等谁？',
    speaker: '林夏',
    sound: '—',
  },
  {
    scene: '码头·夜·外',
    picture: '夜里的码头，雨停了，沈舟举起两张船票，两个人站在灯下',
    camera: '近景，缓慢推近',
    line: '等你。',
    speaker: '沈舟',
    sound: '—',
  },
  {
    scene: '海上·夜·外',
    picture: '夜里的海上，一艘船亮着灯慢慢靠近',
    camera: '远景，缓慢推近',
    line: '那是……我们的船？',
    speaker: '林夏',
    sound: '船的汽笛',
  },
];

/** The same day for those who write English. */
const dayInEnglish = (subject: string): Beat[] => [
  {
    scene: 'In the fog',
    picture: `Dawn, thick fog, only the outline of the ${subject}`,
    camera: 'Wide shot, slow push in',
    line: 'It is not yet day.',
    speaker: 'Narrator',
    sound: 'Morning wind',
  },
  {
    scene: 'First light',
    picture: `Sunrise, the first light on the ${subject}`,
    camera: 'Medium shot, slow pan right',
    line: 'The first light finds it.',
    speaker: 'Narrator',
    sound: '—',
  },
  {
    scene: 'Somebody passes',
    picture: `Noon, someone stops at the ${subject} and looks up`,
    camera: 'Medium shot, static',
    line: 'Someone stops, and looks for a while.',
    speaker: 'Narrator',
    sound: '—',
  },
  {
    scene: 'Evening rain',
    picture: `Dusk, rain falls on the ${subject}`,
    camera: 'Full shot, slow pan left',
    line: 'It rains, and it is still there.',
    speaker: 'Narrator',
    sound: 'Rain on the ground',
  },
  {
    scene: 'A lamp at night',
    picture: `Night, a lamp is lit at the ${subject}`,
    camera: 'Wide shot, slow pull back',
    line: 'When you turn round, the light is on.',
    speaker: 'Narrator',
    sound: '—',
  },
];

export function tellStory(subject: string, isDrama: boolean, shots = 0): Beat[] {
  if (isDrama) return drama();
  const beats = isEnglish(subject) ? dayInEnglish(subject) : day(subject);
  if (shots === 0) return beats;
  return Array.from({ length: shots }, (_, at) => {
    const beat = beats[at % beats.length]!;
    return { ...beat, picture: `${beat.picture}，第 ${at + 1} 天`, line: `第 ${at + 1} 天。${beat.line}` };
  });
}

/** How many shots the user has asked for; none when that is left to the writer. */
export const shotsIn = (wish: string) => Number(/(\d+) ?个镜头/.exec(wish)?.[1] ?? 0);

const KINDS = '\\s*(?:短片|视频|影片|片子|广告|宣传片|故事|文章|短剧|PPT|幻灯片|演示文稿)';
const NAMED = [
  /\babout (?:an? |the )?([^.!,]+)/i,
  /\b(?:film|video|movie|clip|ad|story|article)\b(?:[^:]*:| of| on| for)\s*(?:an? |the )?([^.!,]+)/i,
  new RegExp(`${KINDS}\\s*[:：，,]\\s*(?:讲|关于|主题是)?\\s*([^。！!，,]+)`),
  new RegExp(`(?:关于|讲|介绍)\\s*([^。！!，,]+?)的?${KINDS}`),
  new RegExp(
    `(?:拍|做|制作|生成|写|来)一?[支部条段个篇集份]?(?:\\s*\\d+\\s*秒的?)?\\s*([^。！!，,]+?)的?${KINDS}`,
  ),
];

/** What a film is to be about: in the user's own words, if they name it. */
export function subjectOf(wish: string, topic: string): string {
  const named = NAMED.map((pattern) => pattern.exec(wish)?.[1]?.trim()).find(
    (words) => words && !/^[\s\d秒的一支部条段个篇集份]+$/.test(words),
  );
  return named ?? (topic || '灯塔');
}

/** Whether the one who speaks is to be seen: made from a photo and the voice, which takes an account. */
export const showsSpeaker = (wish: string) => /数字人|\bpresenter\b/i.test(wish);

/** The length asked for, as seconds for each moment; three when nobody cares. */
export function paceOf(wish: string, beats: number): number {
  const seconds = Number(/(\d+)[\s-]*(?:秒|sec)/i.exec(wish)?.[1] ?? beats * 3);
  return Math.min(Math.max(Math.round(seconds / beats), 1), 10);
}

/** The user wants the whole series planned, not an episode. */
export const PLANS_SERIES = /策划全剧|\bplan the series\b/i;

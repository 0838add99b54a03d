/*
 * Keeps a catalog of sounds as short recipes and computes their audio on demand, so no recordings
 * are needed. A sound's position in the list gives its id, and that id links the catalog rows, the
 * file addresses in them and the lookup in `soundFile`. There the recipe is played sample by
 * sample: a sine wave and filtered noise are mixed, then shaped by a decay that starts anew with
 * each beat.
 */
import { wav } from '../media';

/** How a sound is made: `noise` from 0 (a tone) to 1 (none), gliding from one pitch to another, in so many beats. */
interface Recipe {
  noise: number;
  /**
   * Pitch in hertz. It drives the sine wave and also sets how dull the noise is, so it matters
   * even where `noise` is 1.
   */
  from: number;
  /**
   * Left out, the pitch stays at `from`. The glide spans the whole sound, not each beat.
   */
  to?: number;
  beats?: number;
  /** How quickly each beat dies away; 0 for a steady sound. */
  decay?: number;
}

/**
 * `category` must be an id from `CATEGORIES`: the type allows any text, but `soundTables` throws
 * when the lookup finds nothing. `aliases` is split at single spaces, so an alias cannot contain
 * one.
 */
type SoundRow = [
  name: string,
  category: string,
  aliases: string,
  examples: string,
  seconds: number,
  recipe: Recipe,
];

const CATEGORIES = [
  ['weather', '天气'],
  ['animals', '动物'],
  ['home', '家居'],
  ['city', '城市与交通'],
  ['people', '人声与动作'],
  ['devices', '设备与界面'],
  ['transitions', '转场'],
] as const;

/**
 * Order matters: ids and `sort_order` come from the position. A row put in the middle shifts the
 * ids of those after it, while one added at the end leaves them alone.
 */
const SOUNDS: SoundRow[] = [
  ['雨声', 'weather', '下雨 大雨 雨滴', 'heavy rain falling on a roof', 3, { noise: 1, from: 3000 }],
  ['雷声', 'weather', '打雷 雷鸣', 'thunder rumbling far away', 3, { noise: 1, from: 90, decay: 2 }],
  ['风声', 'weather', '刮风 大风 寒风', 'wind howling', 3, { noise: 1, from: 400, to: 900 }],
  [
    '海浪',
    'weather',
    '浪花 海边 波浪',
    'ocean waves on a beach',
    3,
    { noise: 1, from: 700, beats: 2, decay: 2 },
  ],
  ['溪流', 'weather', '流水 小溪 水流', 'a stream flowing over stones', 3, { noise: 0.8, from: 1500 }],
  [
    '篝火',
    'weather',
    '火焰 柴火 壁炉',
    'a fireplace crackles',
    3,
    { noise: 1, from: 2500, beats: 17, decay: 9 },
  ],
  [
    '狗叫',
    'animals',
    '犬吠 小狗 狗狗',
    'a dog barking',
    1,
    { noise: 0.4, from: 420, to: 260, beats: 2, decay: 6 },
  ],
  ['猫叫', 'animals', '喵喵 小猫', 'a cat meows', 1, { noise: 0.1, from: 700, to: 450 }],
  [
    '鸟鸣',
    'animals',
    '鸟叫 小鸟 清晨',
    'birds singing in the morning',
    2,
    { noise: 0, from: 2600, to: 3400, beats: 7, decay: 4 },
  ],
  ['马蹄声', 'animals', '马蹄 骑马', 'a horse galloping', 2, { noise: 0.7, from: 300, beats: 8, decay: 12 }],
  ['蟋蟀', 'animals', '虫鸣 夏夜', 'crickets at night', 2, { noise: 0, from: 4200, beats: 30, decay: 3 }],
  ['公鸡打鸣', 'animals', '鸡叫 公鸡', 'a rooster crows', 2, { noise: 0.1, from: 600, to: 900 }],
  ['关门', 'home', '摔门 门响 砰', 'a door slams shut', 1, { noise: 0.9, from: 140, decay: 9 }],
  ['开门', 'home', '推门 木门 吱呀', 'a wooden door creaks open', 2, { noise: 0.3, from: 300, to: 520 }],
  ['敲门', 'home', '叩门', 'knocking on a door', 1, { noise: 0.6, from: 220, beats: 3, decay: 12 }],
  ['玻璃破碎', 'home', '碎玻璃 打碎', 'glass shatters', 1, { noise: 0.6, from: 3800, beats: 5, decay: 8 }],
  ['倒水', 'home', '水杯 倒茶', 'pouring water into a glass', 2, { noise: 0.7, from: 900, to: 1600 }],
  ['煎炸', 'home', '煎锅 炒菜 滋滋', 'oil sizzling in a pan', 2, { noise: 1, from: 5000 }],
  [
    '切菜',
    'home',
    '菜刀 砧板',
    'chopping vegetables on a board',
    2,
    { noise: 0.7, from: 500, beats: 8, decay: 14 },
  ],
  ['时钟滴答', 'home', '钟表 滴答', 'a clock ticking', 3, { noise: 0.2, from: 1800, beats: 6, decay: 25 }],
  ['汽车喇叭', 'city', '鸣笛 按喇叭', 'a car horn honks', 1, { noise: 0, from: 440 }],
  ['引擎启动', 'city', '发动机 汽车发动', 'a car engine starts', 2, { noise: 0.5, from: 50, to: 110 }],
  ['急刹车', 'city', '刹车 轮胎', 'tires screeching', 1, { noise: 0.4, from: 1900, to: 1300 }],
  ['警笛', 'city', '警车 救护车', 'a police siren', 3, { noise: 0, from: 600, to: 1200, beats: 3 }],
  [
    '火车驶过',
    'city',
    '列车 铁轨 火车',
    'a train passing by',
    3,
    { noise: 0.9, from: 250, beats: 9, decay: 4 },
  ],
  ['飞机起飞', 'city', '客机 机场', 'an airplane taking off', 3, { noise: 0.9, from: 200, to: 1200 }],
  [
    '脚步声',
    'people',
    '走路 脚步',
    'footsteps on a wooden floor',
    2,
    { noise: 0.8, from: 200, beats: 4, decay: 12 },
  ],
  [
    '雪地脚步声',
    'people',
    '踩雪 雪地',
    'footsteps in the snow',
    2,
    { noise: 1, from: 1800, beats: 4, decay: 7 },
  ],
  ['鼓掌', 'people', '掌声 喝彩', 'an audience applauds', 3, { noise: 1, from: 2200, beats: 40, decay: 3 }],
  ['笑声', 'people', '大笑 欢笑', 'people laughing', 2, { noise: 0.4, from: 380, beats: 7, decay: 4 }],
  ['婴儿哭声', 'people', '宝宝 哭闹', 'a baby crying', 2, { noise: 0.1, from: 520, to: 430, beats: 2 }],
  ['心跳', 'people', '心跳声 紧张', 'a heartbeat', 2, { noise: 0.2, from: 60, beats: 4, decay: 8 }],
  [
    '键盘打字',
    'devices',
    '敲键盘 打字',
    'typing on a keyboard',
    2,
    { noise: 0.9, from: 2400, beats: 15, decay: 20 },
  ],
  [
    '相机快门',
    'devices',
    '拍照 快门',
    'a camera shutter clicks',
    1,
    { noise: 0.9, from: 2800, beats: 2, decay: 18 },
  ],
  ['手机铃声', 'devices', '电话 来电', 'a phone ringing', 2, { noise: 0, from: 1000, beats: 8 }],
  [
    '消息提示',
    'devices',
    '通知 叮咚',
    'a notification chime',
    1,
    { noise: 0, from: 1320, to: 1760, beats: 2, decay: 5 },
  ],
  ['按钮点击', 'devices', '点击 按下', 'a button click', 0.5, { noise: 0.3, from: 1500, decay: 30 }],
  ['错误提示', 'devices', '失败 警告', 'an error buzzer', 1, { noise: 0, from: 180, beats: 2 }],
  ['嗖', 'transitions', '呼啸 划过', 'a fast whoosh', 0.5, { noise: 1, from: 800, to: 3500 }],
  ['重击', 'transitions', '低音 冲击', 'a deep cinematic impact', 2, { noise: 0.4, from: 55, decay: 3 }],
];

const idOf = (index: number) => `5f0d0000-0000-4000-8000-${String(index + 1).padStart(12, '0')}`;

/** The id of a sound by its name, for those that go with others. */
export function soundId(name: string): string {
  // An unknown name gives index -1 and thus an id ending in twelve zeros, which belongs to no
  // sound; nothing is thrown here.
  return idOf(SOUNDS.findIndex(([known]) => known === name));
}

/** The tables of the sound catalog; the files lie below `filesUrl`. */
export function soundTables(filesUrl: string) {
  const time = '2026-01-02T03:04:05Z';
  return {
    sfx_categories: CATEGORIES.map(([id, name], sort_order) => ({ id, name, sort_order })),
    sfx_catalog: SOUNDS.map(([name, category, aliases, example, seconds], index) => ({
      id: idOf(index),
      name,
      category_id: category,
      aliases: aliases.split(' '),
      tags: [CATEGORIES.find(([id]) => id === category)![1]],
      prompt_examples: [example],
      oss_url: `${filesUrl}/${idOf(index)}.wav`,
      oss_key: `sfx/${idOf(index)}.wav`,
      duration_seconds: seconds,
      license: 'manual-upload',
      enabled: true,
      sort_order: index,
      created_at: time,
      updated_at: time,
    })),
  };
}

/** The file of a sound, made when it is asked for. */
export function soundFile(id: string): Buffer | undefined {
  const sound = SOUNDS.find((_, index) => idOf(index) === id);
  if (!sound) return undefined;
  const [, , , , seconds, { noise, from, to = from, beats = 1, decay = 0 }] = sound;
  // These carry over from one sample to the next, so the callback relies on being called once per
  // sample, in order, at 16,000 samples a second. The seed must not be 0, or it would stay 0;
  // starting from 1 repeats the same noise for each request.
  let [phase, last, seed] = [0, 0, 1];
  return wav(seconds, (time) => {
    // A straight line over time: the cat's glide from 700 to 450 in one second is at 575 halfway.
    const pitch = from + ((to - from) * time) / seconds;
    // The phase is summed up because the pitch may change. Multiplying the current pitch by the
    // time instead would bend the glide: the cat's would sound like 200 at its end, not 450.
    phase += (2 * Math.PI * pitch) / 16_000;
    // The seed stays between 1 and 2,147,483,646, and the product remains far below 2^53, so the
    // arithmetic is exact. The next step scales it to between -1 and 1 and moves `last` towards it
    // by a share: 0.0225 at pitch 90, all the way from 4000 on.
    seed = (seed * 16_807) % 2_147_483_647;
    // The lower the pitch, the duller the noise.
    last += (seed / 1_073_741_823 - 1 - last) * Math.min(pitch / 4000, 1);
    // The position within the current beat, from 0 up to but not including 1. With 2 beats in one
    // second, 0.75 s gives 0.5. Decay is thus measured per beat, not per second: the dog's decay
    // of 6 leaves about 5% there.
    const inBeat = ((time * beats) / seconds) % 1;
    // The result stays within -1 and 1: `last` and the sine do, so the bracket reaches at most 1 +
    // `noise`, which is then halved. A pure tone peaks at 0.5.
    return 0.5 * Math.exp(-decay * inBeat) * (noise * last * 2 + (1 - noise) * Math.sin(phase));
  });
}

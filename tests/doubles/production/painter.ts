// Pictures in silhouettes and large areas of colour, drawn from the words of a prompt.

interface Look {
  /**
   * The middle colour also paints the sea, and the bottom one fills the windows when no lamp is
   * lit.
   */
  sky: [top: string, middle: string, bottom: string];
  land: string;
}

/** By the first word that occurs. */
const LOOKS: [word: RegExp, look: Look][] = [
  [/夜|night/i, { sky: ['#060a1c', '#14204a', '#33467f'], land: '#050812' }],
  [/傍晚|黄昏|dusk|sunset/i, { sky: ['#272850', '#8b5070', '#e7996b'], land: '#1a1a33' }],
  [/日出|第一道光|sunrise/i, { sky: ['#4b6ea3', '#f0ad78', '#ffe5ae'], land: '#2f3454' }],
  [/清晨|雾|dawn|fog/i, { sky: ['#66788f', '#a9b3bd', '#dcdcd6'], land: '#3c4a5c' }],
  [/./s, { sky: ['#3f87c9', '#a5d3ec', '#eef7f6'], land: '#2f5b52' }],
];

/** What stands on the hill, in a space of 200 by 300 whose lower edge is the ground; windows glow at night. */
const THINGS: [word: RegExp, draw: (glow: string) => string][] = [
  [
    /灯塔|lighthouse|海|码头|harbou?r/i,
    (glow) =>
      `<path d="M70 300L84 90h32l14 210ZM78 90h44v-8h-6V56h-32v26h-6ZM82 56l18-20 18 20Z"/><path d="M90 60h20v20H90Z" fill="${glow}"/>`,
  ],
  [
    /街|城|店|楼|房|屋|street|city|shop|house/i,
    (glow) =>
      `<path d="M0 300V170l40-30 40 30v130ZM84 300V90h62v210ZM150 300V190h50v110Z"/><path d="M28 200h22v26H28ZM98 112h14v18H98ZM120 112h14v18h-14ZM98 150h14v18H98ZM166 214h18v24h-18Z" fill="${glow}"/>`,
  ],
  [
    /咖啡|茶|杯|coffee|tea|cup/i,
    (glow) =>
      `<path d="M30 180h120v60q0 60-60 60t-60-60ZM150 195h22q16 0 16 26t-38 30v-14q22-4 22-18 0-10-8-10h-14Z"/><path d="M38 188h104v6H38Z" fill="${glow}"/>`,
  ],
  [
    /./s,
    (glow) =>
      `<path d="M92 300q6-70-4-120h24q-8 60 0 120Z"/><circle cx="100" cy="130" r="58"/><circle cx="58" cy="158" r="36"/><circle cx="144" cy="156" r="38"/><circle cx="100" cy="236" r="5" fill="${glow}"/>`,
  ],
];

/** The light of a lighthouse, out to sea. */
const BEAM = '<path d="M100 70L-900 -130V270ZM100 70L2400 -390V530Z" fill="#ffe9b0" opacity="0.13"/>';
/**
 * The feet are at 120, and the drawing is placed by 112, so they sink a little into the ground.
 */
const PERSON =
  '<circle cx="20" cy="12" r="11"/><path d="M6 34Q20 20 34 34L32 78H28L27 120H21L20 86 18 120H12L10 78H8Z"/>';
/**
 * Shares the coordinates of the person, so both can be placed as one drawing.
 */
const UMBRELLA = '<path d="M-18 2Q20-44 58 2Q20-8-18 2ZM19-20h2v70h-2Z" fill="#a8323e"/>';
const BOAT =
  '<path d="M0 60h150l-22 34H20ZM46 60V24h44v36ZM62 24V0h10v24Z"/><path d="M52 32h12v12H52ZM72 32h12v12H72Z" fill="#ffd98a"/>';

export interface Scene {
  /** Sky, sun and far hills. */
  back: string;
  /** What stands near; see-through elsewhere. */
  front: string;
  /** What falls, twice as high as the frame; nothing on a dry day. */
  weather?: string;
}

/**
 * Rain that has stopped, "雨停", is no rain.
 */
const RAIN = /雨(?!停)|\brain\b/i;
/**
 * Exported because the film needs to know it too: snow falls more slowly than rain.
 */
export const SNOW = /雪|\bsnow/i;

/** Three drawings, one behind the other, each as large as asked: a film moves them at different speeds. */
export function drawScene(prompt: string, width: number, height: number): Scene {
  // The first row that matches wins, and the last one takes any character at all. So the prompt
  // must hold at least one, and special rows must stand above general ones.
  const pick = <Item>(table: [RegExp, Item][]) => table.find(([word]) => word.test(prompt))![1];
  const { sky, land } = pick(LOOKS);
  // Compares the very array, not its colours: the night has to stay the first row of the table.
  const isNight = sky === LOOKS[0]![1].sky;
  const isRaining = RAIN.test(prompt);
  const isSea = /海|码头|船|灯塔|\b(sea|harbou?r|lighthouse)\b/i.test(prompt);
  // Figures scale with the shorter side, so they keep their proportions in upright and wide
  // frames.
  const unit = Math.min(width, height);
  // Upright films have their captions on the ground.
  const level = height > width ? 0.62 : 0.8;
  // The ground is at 576 in a frame of 1280 by 720, and at about 794 in one of 720 by 1280.
  const ground = height * level;
  const svg = (inner: string, tall = height) =>
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${tall}" viewBox="0 0 ${width} ${tall}">${inner}</svg>`;
  // Sets the drawing so that its own height "base" meets the ground line; x is its left edge as a
  // share of the width. A base above the drawing's lower edge sinks the foot into the ground.
  const place = (drawing: string, x: number, scale: number, base: number) =>
    `<g transform="translate(${width * x} ${ground - base * scale}) scale(${scale})">${drawing}</g>`;

  // Scattered by remainders instead of chance, so the same prompt gives the same sky. Star 1 has
  // 7919 % 997 = 940, which puts it at 94% of the width. Rain hides them all.
  const stars = Array.from({ length: isNight && !isRaining ? 60 : 0 }, (_, at) => {
    const [x, y] = [((at * 7919) % 997) / 997, ((at * 104_729) % 991) / 991];
    return `<circle cx="${x * width}" cy="${y * height * 0.5}" r="${unit * 0.0015 * (1 + (at % 3))}" fill="#fff" opacity="${0.3 + (at % 5) / 8}"/>`;
  });
  const light = isNight ? '#e8ecff' : '#fff3d0';
  // Two circles: a wide glow and the small disc within it. The moon stands at a fifth of the
  // height, the sun 0.34 of the height above the ground line.
  const sun = isRaining
    ? ''
    : `<circle cx="${width * 0.74}" cy="${height * (isNight ? 0.2 : level - 0.34)}" r="${unit * 0.4}" fill="url(#glow)"/><circle cx="${width * 0.74}" cy="${height * (isNight ? 0.2 : level - 0.34)}" r="${unit * 0.055}" fill="${light}"/>`;
  // At sea, a flat surface with two strokes of reflected light; on land, two rows of hills, the
  // nearer one darker.
  const far = isSea
    ? `<path d="M0 ${height * (level - 0.18)}H${width}V${height}H0Z" fill="${sky[1]}"/><path d="M${width * 0.62} ${height * (level - 0.14)}h${width * 0.24}M${width * 0.68} ${height * (level - 0.1)}h${width * 0.14}" stroke="${light}" stroke-width="${unit * 0.006}" opacity="0.5"/>`
    : `<path d="${hill(width, height, level - 0.22, 0.05, 1)}" fill="${land}" opacity="0.35"/><path d="${hill(width, height, level - 0.12, 0.04, 3)}" fill="${land}" opacity="0.6"/>`;
  const back =
    svg(`<defs><linearGradient id="sky" x2="0" y2="1"><stop stop-color="${sky[0]}"/><stop offset="0.45" stop-color="${sky[1]}"/><stop offset="0.8" stop-color="${sky[2]}"/></linearGradient>
<radialGradient id="glow"><stop stop-color="${light}" stop-opacity="0.55"/><stop offset="1" stop-color="${light}" stop-opacity="0"/></radialGradient></defs>
<rect width="${width}" height="${height}" fill="url(#sky)"/>${stars.join('')}${sun}${far}`);

  const isLit = isNight || /灯|傍晚|lamp|dusk/i.test(prompt);
  const thing = pick(THINGS)(isLit ? '#ffd98a' : sky[2]);
  const isBeaming = isNight && /灯塔|海|码头|lighthouse|harbou?r/i.test(prompt);
  // A divisor, so the smaller number gives the larger person: with a shorter side of 720, the
  // scale is about 2.8 in a close view and 1.5 otherwise.
  const size = /近景|close/i.test(prompt) ? 260 : 480;
  const people = /两个人/.test(prompt) ? [0.58, 0.7] : /人|林夏|沈舟|someone/i.test(prompt) ? [0.62] : [];
  // Whoever stands first holds the only umbrella.
  const figures = people.map((x, at) =>
    place((isRaining && at === 0 ? UMBRELLA : '') + PERSON, x, unit / size, 112),
  );
  const fog = /雾|fog/i.test(prompt) ? `<rect width="${width}" height="${height}" fill="url(#fog)"/>` : '';
  // Later shapes cover earlier ones: the hill hides the foot of the building, people stand before
  // the hill, and fog lies over everything.
  const front =
    svg(`<defs><linearGradient id="fog" x2="0" y2="1"><stop stop-color="#e6e8e6" stop-opacity="0"/><stop offset="0.75" stop-color="#e6e8e6" stop-opacity="0.75"/><stop offset="1" stop-color="#e6e8e6" stop-opacity="0.3"/></linearGradient></defs>
<g fill="${land}">${/船(?!票|不)/.test(prompt) ? place(BOAT, 0.4, unit / 420, 190) : place((isBeaming ? BEAM : '') + thing, 0.2, unit / 520, 292)}<path d="${hill(width, height, level, 0.015, 2)}"/>${figures.join('')}</g>${fog}`);
  return { back, front, weather: drawWeather(prompt, width, height, svg) };
}

function hill(width: number, height: number, level: number, swing: number, waves: number): string {
  // Forty-one points make forty equal steps from edge to edge. With level 0.8, swing 0.015, 2
  // waves and a height of 720, the line begins at 0.8 + 0.015 × sin 2, or 585.8.
  const points = Array.from({ length: 41 }, (_, at) => {
    const y = level + swing * Math.sin((at / 40) * Math.PI * waves + waves);
    return `${((at / 40) * width).toFixed(1)} ${(y * height).toFixed(1)}`;
  });
  // Runs down and back along the lower edge, so that the area below the line is filled.
  return `M${points.join('L')}V${height}H0Z`;
}

function drawWeather(
  prompt: string,
  width: number,
  height: number,
  svg: (inner: string, tall: number) => string,
): string | undefined {
  // Where a prompt has both, snow wins over rain.
  const isSnow = SNOW.test(prompt);
  if (!isSnow && !RAIN.test(prompt)) return undefined;
  const drops = Array.from({ length: 160 }, (_, at) => {
    // Fixed remainders again: the drops must not change between two drawings of one prompt.
    const [x, y] = [((at * 7919) % 997) / 997, ((at * 3571) % 983) / 983];
    const drop = (top: number) =>
      isSnow
        ? `<circle cx="${x * width}" cy="${top}" r="${height * (0.003 + (at % 3) * 0.001)}"/>`
        : `<path d="M${x * width} ${top}l${-height * 0.008} ${height * 0.05}"/>`;
    // The lower half repeats the upper one, so that it can fall without an end.
    return drop(y * height) + drop((y + 1) * height);
  });
  // Twice the height of the frame: a still picture cuts off the upper half, and a film slides the
  // whole sheet down.
  return svg(
    `<g fill="#fff" stroke="#dfe8ff" stroke-width="${height * 0.0022}" opacity="0.55">${drops.join('')}</g>`,
    height * 2,
  );
}

const SIZE = String.raw`\d{2,5}\s*[x×*]\s*\d{2,5}`;
/** Two ends with everything between them are no list. */
const RANGE = new RegExp(
  `between\\s+${SIZE}|${SIZE}\\s*(?:to|up to|-|–|~|至|到)\\s*${SIZE}|介于\\s*${SIZE}|(?:\\bmin|最小)[\\s\\S]*(?:\\bmax|最大)`,
  'i',
);
const MULTIPLES = /(?:multiples? of|divisible by)\D{0,5}(\d+)|(\d+)\s*的(?:整数?)?倍数|被\s*(\d+)\s*整除/i;
/** What most services take that name no sizes. */
const USUAL = ['1024x1024', '1536x1024', '1024x1536'];

/** The size to order where a service refuses the wished one: of those that it lists the nearest in proportion. */
export function chooseSize(wish: string, refusal: string): string {
  const [width, height] = sidesOf(wish);
  if (!width || !height) return USUAL[0]!;
  const listed = RANGE.test(refusal) ? [] : (refusal.match(new RegExp(SIZE, 'g')) ?? []);
  // Most refusals quote the wish, too.
  const others = listed
    .map((size) => size.replace(/\s/g, '').replace('×', 'x'))
    .filter((size) => String(sidesOf(size)) !== String([width, height]));
  if (others.length > 0) return nearest(others, width, height);
  const step = Number(MULTIPLES.exec(refusal)?.slice(1).find(Boolean));
  if (step) {
    const fitting = [width, height].map((side) => Math.max(1, Math.floor(side / step)) * step).join('x');
    if (fitting !== wish) return fitting;
  }
  return nearest(USUAL, width, height);
}

function nearest(sizes: readonly string[], width: number, height: number): string {
  /** How far off it is in shape, then in the number of pixels. */
  const distance = (size: string) => {
    const [wide = 1, high = 1] = sidesOf(size);
    const [shape, pixels] = [wide / high / (width / height), (wide * high) / (width * height)];
    return Math.abs(Math.log(shape)) * 1000 + Math.abs(Math.log(pixels));
  };
  return sizes.toSorted((one, other) => distance(one) - distance(other))[0]!;
}

const sidesOf = (size: string) => size.split(/[x×*]/).map(Number);

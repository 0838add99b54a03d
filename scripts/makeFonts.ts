// Makes the fonts that ship with the program: `npx tsx scripts/makeFonts.ts`. The result lies in resources/fonts, that
// for documents in resources/assets/fonts. It is kept there, so that no build needs the large packages it comes from.
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { dict } from '@node-rs/jieba/dict';
import fontkit from '@pdf-lib/fontkit';
import subsetFont from 'subset-font';
import { x as extract } from 'tar';
import { compress } from 'wawoff2';

const target = join(dirname(import.meta.dirname), 'resources', 'fonts');
const scratch = mkdtempSync(join(tmpdir(), 'fonts-'));

interface Source {
  /** What the font is called, whatever family it stands in for. */
  name: string;
  package: string;
  /** The file of a weight inside the package, which holds every character that the font has. */
  files: Record<number, string>;
  /** Its licence lets only the whole font keep its name. */
  isWhole?: boolean;
}

const SANS = {
  name: 'Noto Sans SC',
  package: '@expo-google-fonts/noto-sans-sc@0.4.3',
  files: {
    400: '400Regular/NotoSansSC_400Regular.ttf',
    500: '500Medium/NotoSansSC_500Medium.ttf',
    700: '700Bold/NotoSansSC_700Bold.ttf',
    900: '900Black/NotoSansSC_900Black.ttf',
  },
};
const SERIF = {
  name: 'Noto Serif SC',
  package: '@expo-google-fonts/noto-serif-sc@0.4.3',
  files: { 300: '300Light/NotoSerifSC_300Light.ttf', 400: '400Regular/NotoSerifSC_400Regular.ttf' },
};
const PLAYFUL = {
  name: 'ZCOOL KuaiLe',
  package: '@expo-google-fonts/zcool-kuaile@0.4.2',
  files: { 400: '400Regular/ZCOOLKuaiLe_400Regular.ttf' },
};
const HANDWRITTEN = {
  name: 'Long Cang',
  package: '@fontsource/long-cang@5.3.0',
  files: { 400: 'files/long-cang-chinese-simplified-400-normal.woff2' },
};
const PIXELS = {
  name: 'Press Start 2P',
  isWhole: true,
  package: '@expo-google-fonts/press-start-2p@0.4.1',
  files: { 400: '400Regular/PressStart2P_400Regular.ttf' },
};

/**
 * Captions ask for these families; whose shapes they get, the licence tells by name. The Noto families are the
 * Source Han ones, whose own name no changed copy may carry.
 */
const FONTS: {
  fontId: string;
  familyName: string;
  source: Source;
  /** By weight: the weight of the source. */
  weights: Record<number, number>;
}[] = [
  {
    fontId: 'source-han-sans',
    familyName: 'Source Han Sans SC',
    source: SANS,
    weights: { 400: 400, 700: 700, 900: 900 },
  },
  {
    fontId: 'source-han-serif',
    familyName: 'Source Han Serif SC',
    source: SERIF,
    weights: { 300: 300, 400: 400 },
  },
  // The next four may not be changed, or lack simplified characters: the nearest free shapes stand in for them.
  { fontId: 'harmonyos-sans', familyName: 'HarmonyOS Sans SC', source: SANS, weights: { 500: 500 } },
  { fontId: 'alibaba-puhuiti', familyName: 'Alibaba PuHuiTi', source: SANS, weights: { 500: 500, 700: 700 } },
  { fontId: 'alimama-shuheiti', familyName: 'Alimama ShuHeiTi', source: SANS, weights: { 700: 900 } },
  { fontId: 'jf-open-huninn', familyName: 'jf open 粉圆', source: PLAYFUL, weights: { 400: 400 } },
  { fontId: 'long-cang', familyName: 'Long Cang', source: HANDWRITTEN, weights: { 400: 400 } },
  { fontId: 'press-start-2p', familyName: 'Press Start 2P', source: PIXELS, weights: { 400: 400 } },
];

/** How many of the most used characters of GB 2312 are wanted beside those that it calls common itself. */
const MOST_USED = 4200;

const wanted = wantedCharacters();
const folders = new Map<Source, Promise<string>>();
const made = new Map<string, { sha256: string; characters: Set<number> }>();
const licences = new Map<string, string>();

rmSync(target, { recursive: true, force: true });
mkdirSync(target, { recursive: true });

const fonts = [];
for (const { fontId, familyName, source, weights } of FONTS) {
  const entries = [];
  for (const [weight, shapes] of Object.entries(weights)) {
    const file = `${source.name.toLowerCase().replaceAll(' ', '-')}-${shapes}.woff2`;
    if (!made.has(file)) made.set(file, await makeFile(source, shapes, file));
    entries.push({ weight: Number(weight), style: 'normal', file, sha256: made.get(file)!.sha256 });
  }
  const license = `${source.name}: SIL Open Font License 1.1`;
  fonts.push({ fontId, familyName, license, weights: entries });
}

// The list names what all Chinese fonts have. The dot inside foreign names counts: only the handwritten one lacks it.
const chinese = [...made.values()].filter(({ characters }) => characters.has('的'.codePointAt(0)!));
const shared = [...wanted].filter(
  (sign) => sign === '·' || chinese.every(({ characters }) => characters.has(sign.codePointAt(0)!)),
);
// Documents may hold any character. They embed only those they use, so for them the whole font is kept.
const documentFonts = join(dirname(target), 'assets', 'fonts');
mkdirSync(documentFonts, { recursive: true });
const wholeFont = readFileSync(join(await folders.get(SANS)!, SANS.files[400]));
writeFileSync(join(documentFonts, 'NotoSansSC-Regular.woff2'), await compress(wholeFont));

const manifest = { version: 1, generatedAt: new Date().toISOString(), fonts };
writeFileSync(join(target, 'manifest.json'), `${JSON.stringify(manifest, null, 2)}\n`);
writeFileSync(join(target, 'subset-chars.txt'), `${shared.join('')}\n`);
writeFileSync(join(target, 'LICENSES.txt'), [...licences.values()].join(`\n${'='.repeat(80)}\n\n`));
rmSync(scratch, { recursive: true });
console.log(`${made.size} files, ${shared.length} of ${wanted.size} characters in all of them`);

async function makeFile(source: Source, weight: number, file: string) {
  const pending = folders.get(source) ?? unpack(source);
  folders.set(source, pending);
  const folder = await pending;
  licences.set(source.name, readLicence(folder));
  const font = readFileSync(join(folder, source.files[weight]!));
  const text = [...wanted].join('');
  const plain = source.isWhole ? font : await subsetFont(font, text, { targetFormat: 'truetype' });
  const packed = await compress(plain);
  writeFileSync(join(target, file), packed);
  console.log(`${file}: ${Math.round(packed.length / 1000)} kB`);
  const characters = new Set(fontkit.create(plain).characterSet);
  return { sha256: createHash('sha256').update(packed).digest('hex'), characters };
}

async function unpack(source: Source): Promise<string> {
  const folder = mkdtempSync(join(scratch, 'package-'));
  const args = ['pack', source.package, '--silent', '--pack-destination', folder];
  const archive = execFileSync('npm', args, { encoding: 'utf8' }).trim();
  await extract({ file: join(folder, archive), cwd: folder, strip: 1 });
  return folder;
}

function readLicence(folder: string): string {
  for (const name of ['LICENSE_FONT', 'LICENSE', 'LICENSE.md']) {
    try {
      const text = readFileSync(join(folder, name), 'utf8');
      if (/SIL Open Font License/i.test(text)) return text;
    } catch {
      // Each publisher has a name of its own for it.
    }
  }
  throw new Error(`No font licence in ${folder}`);
}

/** Latin with its accents, and of GB 2312 the signs and the characters that captions and names are written with. */
function wantedCharacters(): Set<string> {
  const latin = Array.from({ length: 0xe0 }, (_, at) => String.fromCharCode(0x20 + at));
  const [signs, common, rare] = [gb2312Rows(0xa1, 0xa3), gb2312Rows(0xb0, 0xd7), gb2312Rows(0xd8, 0xf7)];
  const mostUsed = byUse([...common, ...rare]).slice(0, MOST_USED);
  const all = [...'€•￥', ...latin, ...signs, ...common, ...mostUsed];
  return new Set(all.filter((sign) => /^[^\p{C}\s]$/u.test(sign) || sign === ' '));
}

function gb2312Rows(first: number, last: number): string[] {
  const decoder = new TextDecoder('gb18030');
  const signs: string[] = [];
  for (let row = first; row <= last; row++) {
    for (let cell = 0xa1; cell <= 0xfe; cell++) signs.push(decoder.decode(new Uint8Array([row, cell])));
  }
  return signs;
}

/** By the words of a dictionary that knows how often each is used. */
function byUse(characters: string[]): string[] {
  const uses = new Map(characters.map((character) => [character, 0]));
  for (const line of new TextDecoder().decode(dict).split('\n')) {
    const [word = '', count] = line.split(' ');
    for (const character of word) {
      const known = uses.get(character);
      if (known !== undefined) uses.set(character, known + Number(count));
    }
  }
  return characters.toSorted((one, other) => uses.get(other)! - uses.get(one)!);
}

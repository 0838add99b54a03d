import { mkdirSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

// A speech model that understands tones: a few operators with the inputs, the output and the facts of the real one.

/** Features of a moment of sound: seven times 80 bands of pitch. */
const BANDS = 80;
const MOMENTS = 7;
const FEATURES = BANDS * MOMENTS;
/** What a real answer begins with: blank, language, mood, kind of sound, spelling. */
const LEAD = ['<blank>', '<|en|>', '<|NEUTRAL|>', '<|Speech|>', '<|withitn|>'];
/** Loudness above which a band counts as a tone. */
const LOUD = 12;
const SIZE = 104_857_600;

/** The band that hears a tone best. They follow the ear, from 20 to 8000 Hz. */
function bandOf(hertz: number): number {
  const pitch = (frequency: number) => Math.log(1 + frequency / 700);
  const share = (pitch(hertz) - pitch(20)) / (pitch(8000) - pitch(20));
  return Math.round(share * (BANDS + 1)) - 1;
}

/**
 * Writes the model's two files. `tones` says which piece of a word a tone of so many hertz stands for; "▁" is a space
 * before it. Keep the tones an octave apart. `changed` puts other facts into the file, or takes some out.
 */
export function writeSpeechModel(
  folder: string,
  tones: Record<number, string>,
  changed: Record<string, unknown> = {},
): void {
  const pieces = Object.entries(tones);
  const vocabulary = [...LEAD, ...pieces.map(([, piece]) => piece)];
  const size = vocabulary.length;
  const weights = new Float32Array(FEATURES * size);
  for (const [index, [hertz]] of pieces.entries()) {
    for (let moment = 0; moment < MOMENTS; moment++) {
      weights[(moment * BANDS + bandOf(Number(hertz))) * size + LEAD.length + index] = 1 / MOMENTS;
    }
  }
  const bias = new Float32Array(size).fill(-1000, 1, LEAD.length);
  bias[0] = LOUD;
  const lead = new Float32Array(4 * size);
  for (let step = 0; step < 4; step++) lead[step * size + step + 1] = 1;

  const graph = [
    node('MatMul', ['x', 'weights'], 'heard'),
    node('Add', ['heard', 'bias'], 'scores'),
    node('Concat', ['lead', 'scores'], 'logits', [text(1, 'axis'), number(3, 1), number(20, 2)]),
    text(2, 'tones'),
    tensor('weights', [FEATURES, size], weights),
    tensor('bias', [size], bias),
    tensor('lead', [1, 4, size], lead),
    value(11, 'x', 1, ['N', 'T', FEATURES]),
    ...['x_length', 'language', 'text_norm'].map((name) => value(11, name, 6, ['N'])),
    value(12, 'logits', 1, ['N', 'L', size]),
  ];
  const facts = {
    vocab_size: size,
    lfr_window_size: MOMENTS,
    lfr_window_shift: 6,
    normalize_samples: 0,
    with_itn: 14,
    without_itn: 15,
    lang_auto: 0,
    lang_zh: 3,
    lang_en: 4,
    lang_yue: 7,
    lang_ja: 11,
    lang_ko: 12,
    neg_mean: Array(FEATURES).fill(0).join(),
    inv_stddev: Array(FEATURES).fill(1).join(),
    model_type: 'sense_voice_ctc',
    comment: 'tones',
    ...changed,
  };
  const model = Buffer.concat([
    number(1, 8),
    part(7, graph),
    part(8, [text(1, ''), number(2, 13)]),
    ...Object.entries(facts)
      .filter(([, fact]) => fact !== undefined)
      .map(([key, fact]) => part(14, [text(1, key), text(2, String(fact))])),
    // A remark of zeros makes it as long as a whole model; the disk does not store them.
    Buffer.from([...varint((6 << 3) | 2), ...varint(SIZE)]),
  ]);
  mkdirSync(folder, { recursive: true });
  const file = join(folder, 'model.int8.onnx');
  writeFileSync(file, model);
  truncateSync(file, model.length + SIZE);
  writeFileSync(join(folder, 'tokens.txt'), vocabulary.map((piece, id) => `${piece} ${id}\n`).join(''));
}

// The file format: fields by number, each a whole number or bytes with their length.

function varint(value: number): number[] {
  return value < 128 ? [value] : [(value % 128) | 128, ...varint(Math.floor(value / 128))];
}

const number = (field: number, value: number) => Buffer.from([...varint(field << 3), ...varint(value)]);
const text = (field: number, content: string) => part(field, [Buffer.from(content)]);

function part(field: number, content: Uint8Array[]): Buffer {
  const bytes = Buffer.concat(content);
  return Buffer.concat([Buffer.from([...varint((field << 3) | 2), ...varint(bytes.length)]), bytes]);
}

function node(operator: string, inputs: string[], output: string, attribute?: Buffer[]): Buffer {
  const names = [...inputs.map((input) => text(1, input)), text(2, output), text(4, operator)];
  return part(1, attribute ? [...names, part(5, attribute)] : names);
}

function tensor(name: string, sides: number[], values: Float32Array): Buffer {
  const facts = [...sides.map((side) => number(1, side)), number(2, 1), text(8, name)];
  return part(5, [...facts, part(9, [new Uint8Array(values.buffer)])]);
}

function value(field: number, name: string, type: number, sides: (string | number)[]): Buffer {
  const shape = sides.map((side) => part(1, [typeof side === 'number' ? number(1, side) : text(2, side)]));
  return part(field, [text(1, name), part(2, [part(1, [number(1, type), part(2, shape)])])]);
}

/*
 * Turns a command line into checked values for the commands. Each refusal is a Problem made by
 * wrongArguments, including those that parseArgs raises itself, so a caller has one kind of error
 * to handle.
 */
import { type ParseArgsConfig, parseArgs } from 'node:util';
import { messageOf, Problem } from './Problem';

type Options = NonNullable<ParseArgsConfig['options']>;
type Values<Shape extends Options> = ReturnType<typeof parseArgs<{ options: Shape }>>['values'];

export function wrongArguments(message: string): Problem {
  return new Problem(message, 2);
}

/** A command's options and, where it works on a file, that file. */
export function readArguments<const Shape extends Options>(
  args: string[],
  options: Shape,
  file?: string,
): { values: Values<Shape>; file: string } {
  const { values, positionals } = parse(args, options);
  // With a `file` name one positional argument is allowed, without it none; an empty one passes
  // here but counts as missing below.
  if (positionals.length > (file ? 1 : 0)) {
    throw wrongArguments(`There is no use for the argument "${positionals.at(-1)}"`);
  }
  if (file && !positionals[0]) throw wrongArguments(`The ${file} to work on is missing`);
  return { values: values as Values<Shape>, file: positionals[0] ?? '' };
}

function parse(args: string[], options: Options) {
  try {
    return parseArgs({ args, options, allowPositionals: true });
  } catch (error) {
    // Only the first sentence of Node's message is kept.
    throw wrongArguments(messageOf(error).split('. ')[0] ?? '');
  }
}

export function readChoice<const Choice extends string>(
  name: string,
  value: string,
  choices: readonly Choice[],
): Choice {
  const choice = choices.find((choice) => choice === value);
  if (!choice) throw wrongArguments(`--${name} must be one of ${choices.join(', ')}, not "${value}"`);
  return choice;
}

export function readNumberBetween(name: string, value: string, least: number, most: number): number {
  // Number('') is 0, so blank text would pass as zero wherever the range includes it.
  const number = value.trim() ? Number(value) : Number.NaN;
  // Written as a negation because NaN fails both comparisons and is refused too; both ends are
  // allowed.
  if (!(number >= least && number <= most)) {
    throw wrongArguments(`--${name} must be a number from ${least} to ${most}, not "${value}"`);
  }
  return number;
}

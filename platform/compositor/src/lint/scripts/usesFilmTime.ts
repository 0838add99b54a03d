/*
 * Goes through the flat list of a script's nodes and remarks on what would not follow the film's
 * time: an error where `__zvSeek` is named, a warning for timers that wait.
 */
import type { AnyNode } from 'acorn';
import { error, type Remark, warning } from '../Finding';
import { isNamed, textOf } from './syntax';

/** Whether a script keeps to the film's clock. */
export function usesFilmTime(nodes: AnyNode[]): Remark[] {
  return nodes.flatMap((node) => {
    if (isSeekFunction(node)) {
      return [
        error('seek-function', node.start, 'Animate with the registered GSAP timeline, not with __zvSeek.'),
      ];
    }
    if (node.type !== 'CallExpression') return [];
    const { callee, arguments: args } = node;
    const [, delay] = args;
    // `setTimeout(f)` and `setTimeout(f, 0)` pass; `setTimeout(f, 500)` does not, nor does a delay
    // held in a variable.
    const isAtOnce = delay === undefined || (delay.type === 'Literal' && delay.value === 0);
    const isTimer =
      isNamed(callee as AnyNode, 'setInterval') || (isNamed(callee as AnyNode, 'setTimeout') && !isAtOnce);
    return isTimer
      ? [warning('timer', node.start, 'Timers do not follow the film: put the change on the GSAP timeline.')]
      : [];
  });
}

function isSeekFunction(node: AnyNode): boolean {
  return (node.type === 'Identifier' ? node.name : textOf(node)) === '__zvSeek';
}

/*
 * Finds code that plays, pauses, loads or seeks elements of the page. A first pass over the nodes
 * collects variables that hold elements; a second tests assignments and calls against those names.
 * The nodes must list parents before children and come from one script, and the resulting places
 * are offsets within that script.
 */
import type { AnyNode } from 'acorn';
import { error, type Remark } from '../Finding';
import { isNamed, nameOf, textOf } from './syntax';

/** The program plays the media; `tl.pause()` is no concern of this rule. */
export function leavesMediaAlone(nodes: AnyNode[]): Remark[] {
  const isElement = elementTest(nodes);
  return nodes.flatMap((node) => {
    const action = mediaAction(node, isElement);
    if (!action) return [];
    const message = `Leave out "${action}": media follow data-start and data-duration by themselves.`;
    return [error('media-control', node.start, message)];
  });
}

/** What an expression does to an element that only media can do. */
function mediaAction(node: AnyNode, isElement: (node: AnyNode) => boolean): string | undefined {
  if (node.type === 'AssignmentExpression') {
    const { left } = node;
    // A bare `currentTime = 3` sets a variable and passes; `video.currentTime = 3` is a seek once
    // `video` is known as an element.
    const isSeek = isNamed(left, 'currentTime') && left.type === 'MemberExpression' && isElement(left.object);
    return isSeek ? 'currentTime' : undefined;
  }
  if (node.type !== 'CallExpression' || node.callee.type !== 'MemberExpression') return undefined;
  const { callee, arguments: args } = node;
  const name = nameOf(callee) ?? '';
  // The object decides: `tl.pause()` passes as long as `tl` was not learned as an element.
  if (/^(play|pause|load)$/.test(name) && isElement(callee.object)) return name;
  const [target, ...changes] = args;
  const isTween = /^(to|from|fromTo|set)$/.test(name) && target && (textOf(target) || isElement(target));
  return isTween && changes.some(setsCurrentTime) ? 'currentTime' : undefined;
}

function setsCurrentTime(node: AnyNode): boolean {
  if (node.type !== 'ObjectExpression') return false;
  return node.properties.some(
    (property) => property.type === 'Property' && isNamed(property.key, 'currentTime'),
  );
}

/** Tells whether an expression stands for elements of the page. */
function elementTest(nodes: AnyNode[]): (node: AnyNode) => boolean {
  const names = new Set<string>();
  const isElement = (node: AnyNode): boolean => {
    switch (node.type) {
      case 'Identifier':
        return names.has(node.name);
      case 'MemberExpression':
        return node.computed && isElement(node.object);
      case 'CallExpression':
        return /^(querySelector|getElement|toArray)/.test(nameOf(node.callee) ?? '');
      default:
        return false;
    }
  };
  const learn = (variable: AnyNode | undefined, value: AnyNode | null | undefined): void => {
    // The value must be recognised already, so names build on earlier ones: `list =
    // document.querySelectorAll('video')` makes `list` known, and then `first = list[0]` makes
    // `first` known.
    if (variable?.type === 'Identifier' && value && isElement(value)) names.add(variable.name);
  };
  for (const node of nodes) {
    if (node.type === 'VariableDeclarator') learn(node.id, node.init);
    if (node.type === 'AssignmentExpression') learn(node.left, node.right);
    if (node.type === 'ForOfStatement' && node.left.type === 'VariableDeclaration') {
      learn(node.left.declarations[0]?.id, node.right);
    }
    if (node.type === 'CallExpression' && isNamed(node.callee, 'forEach')) {
      const [work] = node.arguments;
      const list = node.callee.type === 'MemberExpression' ? node.callee.object : undefined;
      // Only a function written in place has params to learn from; a callback passed by name
      // teaches nothing.
      learn(work && 'params' in work ? work.params[0] : undefined, list);
    }
  }
  return isElement;
}

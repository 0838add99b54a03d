import type { AnyNode } from 'acorn';
import { gsapFile } from '../../composition/servedPage';
import { error, type Remark } from '../Finding';
import type { LintedPage } from '../LintedPage';
import { isNamed, type ParsedScript } from './syntax';

/** A film follows only the timelines that the page registers. */
export function registersTimeline(
  { root, elements, gsapFiles }: LintedPage,
  scripts: ParsedScript[],
): Remark[] {
  // A root without an id of its own takes any.
  const id = root?.attributes['data-composition-id'];
  const animated = scripts.find(({ nodes }) => nodes.some((node) => isNamed(node, 'gsap')));
  // A script in a file of its own may register it.
  const hasFiles = elements.some(
    ({ tag, attributes: { src } }) => tag === 'script' && src && !gsapFile(src, gsapFiles),
  );
  if (!root || !animated || hasFiles) return [];
  const keys = scripts.flatMap(({ nodes }) => nodes.flatMap(registeredKeys));
  if (keys.some((key) => !id || key === id || key === 'any')) return [];
  const message = `Register the paused timeline on a line of its own: window.__timelines["${id ?? 'default'}"] = tl;`;
  return [error('timeline-unregistered', animated.script.element.startTag, message)];
}

/** Keys under which an expression registers timelines; "any" when they are only known at run time. */
function registeredKeys(node: AnyNode): string[] {
  switch (node.type) {
    // Under another name or in another function it may get any key.
    case 'VariableDeclarator':
      return node.init && isRegistry(node.init) ? ['any'] : [];
    case 'CallExpression':
      return node.arguments.some(isRegistry) ? ['any'] : [];
    case 'AssignmentExpression': {
      const { left, right } = node;
      if (isRegistry(left) && right.type === 'ObjectExpression') {
        return right.properties.flatMap((property) =>
          property.type === 'Property' ? keyOf(property.key, property.computed) : 'any',
        );
      }
      const isEntry = left.type === 'MemberExpression' && isRegistry(left.object);
      return isEntry ? [keyOf(left.property, left.computed)] : [];
    }
    default:
      return [];
  }
}

/** `window.__timelines`, also as it is made where it is missing. */
function isRegistry(node: AnyNode): boolean {
  const isMade = node.type === 'LogicalExpression' || node.type === 'AssignmentExpression';
  return isMade ? isRegistry(node.left) : isNamed(node, '__timelines');
}

function keyOf(key: AnyNode, isComputed: boolean): string {
  if (key.type === 'Literal') return String(key.value);
  return key.type === 'Identifier' && !isComputed ? key.name : 'any';
}

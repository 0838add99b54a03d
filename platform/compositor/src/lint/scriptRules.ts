/*
 * Examines the inline scripts of a page as text and as syntax trees. One entry point reports code
 * that does not parse; the other flattens the tree of each readable script into a list of nodes
 * and searches it for timeline registration, media control and use of time. The timeline check
 * looks at the scripts together, the others at one script at a time. Offsets inside a script
 * become page offsets by adding the script's start.
 */
import { Script } from 'node:vm';
import { type AnyNode, type Node, type Program, parse } from 'acorn';
import { gsapFile } from '../composition/servedPage';
import { error, type Remark, warning } from './Finding';
import type { InlineScript, LintedPage } from './LintedPage';

/** Compiled by the script engine itself, never run. */
export function scriptsParse({ scripts, text }: LintedPage): Remark[] {
  return scripts.flatMap((script) => {
    const { code, start, isModule } = script;
    // vm.Script compiles classic code only and would refuse import and export statements, so
    // modules go to acorn.
    if (isModule) return moduleProblem(script);
    try {
      new Script(code, { filename: 'page' });
      return [];
    } catch (problem) {
      // The engine tells the place only in the head of its trace: the line's number, the line, and a mark below.
      const { stack = '', message } = problem as Error;
      const [, line = '1', , mark = ''] = /^page:(\d+)\n(.*)\n( *)\^/.exec(stack) ?? [];
      const lineStart = code
        .split('\n')
        .slice(0, Number(line) - 1)
        .join('\n').length;
      // The joined lines lack the line break before the faulty line, hence the 1. For "ab\ncd\nx
      // y" with the mark under y, the two lines before join to 5 characters, plus 1, plus a mark
      // of 2: offset 8 in the script.
      const at = start + lineStart + (Number(line) > 1 ? 1 : 0) + mark.length;
      return [error('script-syntax', Math.min(at, text.length), `The script cannot be read: ${message}.`)];
    }
  });
}

function moduleProblem({ code, start }: InlineScript): Remark[] {
  try {
    parse(code, { ecmaVersion: 'latest', sourceType: 'module' });
    return [];
  } catch (problem) {
    // Acorn's syntax errors carry pos, an offset into the code; without it the script's start is
    // the place.
    const { pos = 0, message } = problem as SyntaxError & { pos?: number };
    return [error('script-syntax', start + pos, `The script cannot be read: ${message}.`)];
  }
}

interface Analysed {
  script: InlineScript;
  nodes: AnyNode[];
}

/** What scripts do, as far as it can be told without running them. */
export function scriptRules(page: LintedPage): Remark[] {
  const analysed = page.scripts.flatMap((script): Analysed[] => {
    try {
      const sourceType = script.isModule ? 'module' : 'script';
      return [{ script, nodes: allNodes(parse(script.code, { ecmaVersion: 'latest', sourceType })) }];
    } catch {
      // Syntax errors are the business of scriptsParse. An unreadable script adds no nodes here,
      // and the remaining ones are still judged.
      return [];
    }
  });
  return [
    ...registersTimeline(page, analysed),
    ...analysed.flatMap(({ script, nodes }) => [
      ...leavesMediaAlone(nodes).map((remark) => moved(remark, script.start)),
      ...usesFilmTime(nodes).map((remark) => moved(remark, script.start)),
    ]),
  ];
}

/**
 * Works only for remarks whose place is a number: 12 in a script that starts at 300 becomes 312.
 * The remark of registersTimeline points at a tag of the page and must not pass through here.
 */
function moved(remark: Remark, by: number): Remark {
  return { ...remark, at: (remark.at as number) + by };
}

/**
 * Lists a parent before its children, by walking all property values without knowing the node
 * types. elementTest relies on this order, as it learns names in a single pass.
 */
function allNodes(program: Program): AnyNode[] {
  const nodes: AnyNode[] = [];
  const visit = (value: unknown): void => {
    if (Array.isArray(value)) value.forEach(visit);
    else if (isNode(value)) {
      nodes.push(value as AnyNode);
      Object.values(value).forEach(visit);
    }
  };
  visit(program);
  return nodes;
}

function isNode(value: unknown): value is Node {
  return typeof value === 'object' && value !== null && typeof (value as Node).type === 'string';
}

function registersTimeline({ root, elements, gsapFiles }: LintedPage, analysed: Analysed[]): Remark[] {
  // A root without an id of its own takes any.
  const id = root?.attributes['data-composition-id'];
  const animated = analysed.find(({ nodes }) => nodes.some((node) => isNamed(node, 'gsap')));
  // A script in a file of its own may register it.
  const hasFiles = elements.some(
    ({ tag, attributes: { src } }) => tag === 'script' && src && !gsapFile(src, gsapFiles),
  );
  if (!root || !animated || hasFiles) return [];
  // Keys of all scripts are pooled, since one script may build the timeline and another register
  // it. With the id "film", the keys "film" or "any" satisfy the rule, while "intro" alone or no
  // key at all does not.
  const keys = analysed.flatMap(({ nodes }) => nodes.flatMap(registeredKeys));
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
      // `window.__timelines = { film: tl }` gives "film", and a spread inside the object gives
      // "any". `window.__timelines = window.__timelines || {}` gives no key, because making the
      // registry registers nothing.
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
  // Follows the left side, so that `(window.__timelines ||= {}).film = tl` is still seen as an
  // entry in the registry.
  const isMade = node.type === 'LogicalExpression' || node.type === 'AssignmentExpression';
  return isMade ? isRegistry(node.left) : isNamed(node, '__timelines');
}

function keyOf(key: AnyNode, isComputed: boolean): string {
  if (key.type === 'Literal') return String(key.value);
  // `.film` is the key "film", but in `[film]` the name is a variable whose value is unknown,
  // hence "any".
  return key.type === 'Identifier' && !isComputed ? key.name : 'any';
}

/** `name` itself or a member of that name, as in `window.name`. */
function isNamed(node: AnyNode, name: string): boolean {
  return nameOf(node) === name;
}

function nameOf(node: AnyNode): string | undefined {
  if (node.type === 'Identifier') return node.name;
  if (node.type !== 'MemberExpression') return undefined;
  // Takes the last part of a member chain: `window.gsap` and `window['gsap']` both give "gsap",
  // whereas `window[gsap]` gives undefined.
  return node.computed ? textOf(node.property) : nameOf(node.property);
}

function textOf(node: AnyNode): string | undefined {
  return node.type === 'Literal' && typeof node.value === 'string' ? node.value : undefined;
}

/** The program plays the media; `tl.pause()` is no concern of this rule. */
function leavesMediaAlone(nodes: AnyNode[]): Remark[] {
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
    const isSeek = isNamed(left, 'currentTime') && left.type === 'MemberExpression' && isElement(left.object);
    return isSeek ? 'currentTime' : undefined;
  }
  if (node.type !== 'CallExpression' || node.callee.type !== 'MemberExpression') return undefined;
  const { callee, arguments: args } = node;
  const name = nameOf(callee) ?? '';
  if (/^(play|pause|load)$/.test(name) && isElement(callee.object)) return name;
  const [target, ...changes] = args;
  // The target must be a non-empty string literal, taken as a selector, or a known element. All
  // later arguments are searched because fromTo takes two objects of values.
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
  // Names are gathered over the whole script before the returned test is used, and without regard
  // to scope.
  const names = new Set<string>();
  const isElement = (node: AnyNode): boolean => {
    switch (node.type) {
      case 'Identifier':
        return names.has(node.name);
      case 'MemberExpression':
        // `videos[0]` is an element if `videos` is known; `video.style` is not.
        return node.computed && isElement(node.object);
      case 'CallExpression':
        return /^(querySelector|getElement|toArray)/.test(nameOf(node.callee) ?? '');
      default:
        return false;
    }
  };
  const learn = (variable: AnyNode | undefined, value: AnyNode | null | undefined): void => {
    if (variable?.type === 'Identifier' && value && isElement(value)) names.add(variable.name);
  };
  for (const node of nodes) {
    if (node.type === 'VariableDeclarator') learn(node.id, node.init);
    if (node.type === 'AssignmentExpression') learn(node.left, node.right);
    if (node.type === 'ForOfStatement' && node.left.type === 'VariableDeclaration') {
      // The loop variable of a known list stands for an element, as does the first parameter of a
      // forEach callback below.
      learn(node.left.declarations[0]?.id, node.right);
    }
    if (node.type === 'CallExpression' && isNamed(node.callee, 'forEach')) {
      const [work] = node.arguments;
      const list = node.callee.type === 'MemberExpression' ? node.callee.object : undefined;
      learn(work && 'params' in work ? work.params[0] : undefined, list);
    }
  }
  return isElement;
}

function usesFilmTime(nodes: AnyNode[]): Remark[] {
  return nodes.flatMap((node) => {
    if (isSeekFunction(node)) {
      return [
        error('seek-function', node.start, 'Animate with the registered GSAP timeline, not with __zvSeek.'),
      ];
    }
    if (node.type !== 'CallExpression') return [];
    const { callee, arguments: args } = node;
    const [, delay] = args;
    // `setTimeout(work)` and a literal delay of 0 pass; 500 or a variable delay is a timer.
    // setInterval is reported whatever its delay.
    const isAtOnce = delay === undefined || (delay.type === 'Literal' && delay.value === 0);
    const isTimer =
      isNamed(callee as AnyNode, 'setInterval') || (isNamed(callee as AnyNode, 'setTimeout') && !isAtOnce);
    return isTimer
      ? [warning('timer', node.start, 'Timers do not follow the film: put the change on the GSAP timeline.')]
      : [];
  });
}

function isSeekFunction(node: AnyNode): boolean {
  // Matches the identifier or the string, not the member expression around it, so
  // `window.__zvSeek` gives one remark, not two.
  return (node.type === 'Identifier' ? node.name : textOf(node)) === '__zvSeek';
}

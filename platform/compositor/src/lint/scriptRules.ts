import { Script } from 'node:vm';
import { type AnyNode, type Node, type Program, parse } from 'acorn';
import { isMedia } from '../composition/Composition';
import { error, type Remark, warning } from './Finding';
import type { InlineScript, LintedPage } from './LintedPage';

/** Compiled by the script engine itself, never run. */
export function scriptsParse({ scripts, text }: LintedPage): Remark[] {
  return scripts.flatMap((script) => {
    const { code, start, isModule } = script;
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
      return [];
    }
  });
  return [
    ...registersTimeline(page, analysed),
    ...analysed.flatMap(({ script, nodes }) => [
      ...leavesMediaAlone(page, nodes).map((remark) => moved(remark, script.start)),
      ...usesFilmTime(nodes).map((remark) => moved(remark, script.start)),
    ]),
  ];
}

function moved(remark: Remark, by: number): Remark {
  return { ...remark, at: (remark.at as number) + by };
}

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

function registersTimeline({ root }: LintedPage, analysed: Analysed[]): Remark[] {
  // A root without an id of its own takes any.
  const id = root?.attributes['data-composition-id'];
  const animated = analysed.find(({ nodes }) => nodes.some((node) => isNamed(node, 'gsap')));
  if (!root || !animated) return [];
  const keys = analysed.flatMap(({ nodes }) => nodes.flatMap(registeredKeys));
  if (keys.some((key) => !id || key === id || key === 'any')) return [];
  const message = `Register the paused timeline on a line of its own: window.__timelines["${id ?? 'default'}"] = tl;`;
  return [error('timeline-unregistered', animated.script.element.startTag, message)];
}

/** Keys under which an expression registers timelines; "any" when they are only known at run time. */
function registeredKeys(node: AnyNode): string[] {
  if (node.type !== 'AssignmentExpression') return [];
  const { left, right } = node;
  if (isNamed(left, '__timelines') && right.type === 'ObjectExpression') {
    return right.properties.flatMap((property) =>
      property.type === 'Property' ? keyOf(property.key, property.computed) : 'any',
    );
  }
  if (left.type !== 'MemberExpression' || !isNamed(left.object, '__timelines')) return [];
  return [keyOf(left.property, left.computed)];
}

function keyOf(key: AnyNode, isComputed: boolean): string {
  if (key.type === 'Literal') return String(key.value);
  return key.type === 'Identifier' && !isComputed ? key.name : 'any';
}

/** `name` itself or a member of that name, as in `window.name`. */
function isNamed(node: AnyNode, name: string): boolean {
  if (node.type === 'Identifier') return node.name === name;
  return node.type === 'MemberExpression' && !node.computed && isNamed(node.property as AnyNode, name);
}

/** The program plays the media; `tl.pause()` is no concern of this rule. */
function leavesMediaAlone({ elements }: LintedPage, nodes: AnyNode[]): Remark[] {
  const ids = elements.filter(isMedia).flatMap(({ attributes }) => attributes.id || []);
  const names = new Set<string>();
  const isMediaValue = (node: AnyNode | null | undefined): boolean => {
    switch (node?.type) {
      case 'Identifier':
        return names.has(node.name);
      case 'MemberExpression':
        return node.computed && isMediaValue(node.object as AnyNode);
      case 'CallExpression': {
        const { callee, arguments: args } = node;
        const [first] = args;
        if (callee.type !== 'MemberExpression' || first?.type !== 'Literal') return false;
        if (!/^(querySelector|getElement)/.test((callee.property as { name?: string }).name ?? ''))
          return false;
        const selector = String(first.value);
        return (
          /(^|[\s,>])(video|audio)\b/.test(selector) ||
          ids.some((id) => selector === id || selector === `#${id}`)
        );
      }
      default:
        return false;
    }
  };
  for (const node of nodes) {
    if (node.type === 'VariableDeclarator' && node.id.type === 'Identifier' && isMediaValue(node.init)) {
      names.add(node.id.name);
    }
    if (node.type === 'CallExpression' && isNamed(node.callee as AnyNode, 'forEach')) {
      const { object } = node.callee as { object?: AnyNode };
      const [work] = node.arguments;
      const parameter = work && 'params' in work ? work.params[0] : undefined;
      if (isMediaValue(object) && parameter?.type === 'Identifier') names.add(parameter.name);
    }
  }
  return nodes.flatMap((node) => {
    const member =
      node.type === 'CallExpression'
        ? node.callee
        : node.type === 'AssignmentExpression'
          ? node.left
          : undefined;
    if (member?.type !== 'MemberExpression' || !isMediaValue(member.object as AnyNode)) return [];
    const action = (member.property as { name?: string }).name ?? '';
    const isControl = node.type === 'CallExpression' ? /^(play|pause|load)$/ : /^currentTime$/;
    if (!isControl.test(action)) return [];
    const message = `Leave out "${action}": media follow data-start and data-duration by themselves.`;
    return [error('media-control', node.start, message)];
  });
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
    const isAtOnce = delay === undefined || (delay.type === 'Literal' && delay.value === 0);
    const isTimer =
      isNamed(callee as AnyNode, 'setInterval') || (isNamed(callee as AnyNode, 'setTimeout') && !isAtOnce);
    return isTimer
      ? [warning('timer', node.start, 'Timers do not follow the film: put the change on the GSAP timeline.')]
      : [];
  });
}

function isSeekFunction(node: AnyNode): boolean {
  return node.type === 'Identifier' && node.name === '__zvSeek';
}

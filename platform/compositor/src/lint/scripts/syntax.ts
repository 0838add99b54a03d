/*
 * Turns the tree of a parsed script into one flat list of nodes, which rules can go through
 * without descending themselves, and reads names and strings off single nodes.
 */
import type { AnyNode, Node, Program } from 'acorn';
import type { InlineScript } from '../LintedPage';

export interface ParsedScript {
  script: InlineScript;
  nodes: AnyNode[];
}

/** Every part of a script's syntax, outer ones first. */
export function allNodes(program: Program): AnyNode[] {
  const nodes: AnyNode[] = [];
  // Objects without a `type` of their own, such as the `regex` of a literal, are passed over with
  // all that they hold.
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

/** `name` itself or a member of that name, as in `window.name`. */
export function isNamed(node: AnyNode, name: string): boolean {
  return nameOf(node) === name;
}

export function nameOf(node: AnyNode): string | undefined {
  if (node.type === 'Identifier') return node.name;
  if (node.type !== 'MemberExpression') return undefined;
  // `a.b` and `a['b']` both give 'b'; `a[b]` gives undefined, since its value is known only when
  // the script runs.
  return node.computed ? textOf(node.property) : nameOf(node.property);
}

export function textOf(node: AnyNode): string | undefined {
  return node.type === 'Literal' && typeof node.value === 'string' ? node.value : undefined;
}

/*
 * Turns the browser's accessibility tree into an indented text outline, in which things that can
 * be pressed or filled in carry a CSS selector. The tree is fetched first, then the selectors are
 * looked up side by side, and only when all have come does the walk from the roots write the
 * lines. The function that builds a selector travels to the page as source text, so it can use
 * nothing from this module.
 */
import type { StudioTab } from '../StudioTab';

interface TreeNode {
  nodeId: string;
  ignored: boolean;
  role?: { value: string };
  name?: { value: string };
  value?: { value: unknown };
  properties?: { name: string; value: { value?: unknown } }[];
  childIds?: string[];
  parentId?: string;
  backendDOMNodeId?: number;
}

/** These can be pressed or filled in, so they get a selector. */
const HANDLES = new Set(
  'button checkbox combobox link menuitem option radio searchbox slider spinbutton switch tab textbox'.split(
    ' ',
  ),
);
/** They hold others, and say nothing themselves. */
const SILENT = new Set(['generic', 'none', 'InlineTextBox', 'LineBreak', 'RootWebArea']);
/** Finding each selector takes two questions to the browser. */
const MOST_HANDLES = 500;

/** The page as its accessibility tree tells it: a line a thing, indented by what holds it. */
export async function outlinePage(tab: StudioTab): Promise<string> {
  const { nodes } = await tab.send<{ nodes: TreeNode[] }>('Accessibility.getFullAXTree');
  const byId = new Map(nodes.map((node) => [node.nodeId, node]));
  const handles = nodes.filter(({ ignored, role }) => !ignored && HANDLES.has(role?.value ?? ''));
  // Handles past the limit still get their line, only without a selector.
  const selectors = new Map(
    await Promise.all(
      handles.slice(0, MOST_HANDLES).map(async (node) => [node, await findSelector(tab, node)] as const),
    ),
  );
  const lines: string[] = [];
  // `told` is the name of the nearest shown ancestor. Text already contained in it is dropped: a
  // button "Save" holding the text "Save" gives one line. A node that isn't shown hands its own
  // depth and `told` on, so its children move up into its place.
  const visit = (node: TreeNode, depth: number, told: string): void => {
    const role = node.role?.value ?? '';
    const name = String(node.name?.value ?? '').trim();
    const isText = role === 'StaticText';
    const isShown = !node.ignored && !SILENT.has(role) && !(isText && (!name || told.includes(name)));
    if (isShown)
      lines.push(`${'  '.repeat(depth)}- ${isText ? name : describe(node, name, selectors.get(node))}`);
    for (const id of node.childIds ?? []) {
      const child = byId.get(id);
      if (child) visit(child, isShown ? depth + 1 : depth, isShown ? name : told);
    }
  };
  for (const node of nodes) if (!node.parentId) visit(node, 0, '');
  return lines.join('\n') || 'The page is empty.';
}

/**
 * Falsy parts and states drop out, and a state that is true gives its bare name: a heading "Intro"
 * of level 2 becomes `heading "Intro" (level 2)`.
 */
function describe({ role, value, properties = [] }: TreeNode, name: string, selector?: string): string {
  const states = properties
    .filter(
      ({ name, value }) => ['checked', 'disabled', 'expanded', 'level', 'url'].includes(name) && value.value,
    )
    .map(({ name, value }) => (value.value === true ? name : `${name} ${value.value}`));
  return [
    role?.value,
    name && JSON.stringify(name),
    value?.value && `= ${JSON.stringify(value.value)}`,
    states.length > 0 && `(${states.join(', ')})`,
    selector && `[${selector}]`,
  ]
    .filter(Boolean)
    .join(' ');
}

/**
 * A failure in either question becomes undefined, since one rejection would fail the `Promise.all`
 * and lose the whole outline.
 */
async function findSelector(tab: StudioTab, { backendDOMNodeId }: TreeNode): Promise<string | undefined> {
  if (backendDOMNodeId === undefined) return undefined;
  // An element may go while the page is being read.
  return tab
    .send<{ object: { objectId: string } }>('DOM.resolveNode', { backendNodeId: backendDOMNodeId })
    .then(({ object: { objectId } }) =>
      tab.send<{ result: { value?: string } }>('Runtime.callFunctionOn', {
        objectId,
        functionDeclaration: String(selectorOf),
        returnByValue: true,
      }),
    )
    .then(
      ({ result }) => result.value,
      () => undefined,
    );
}

/** Runs in the page. */
function selectorOf(this: Element): string {
  const path: string[] = [];
  for (let element: Element | null = this; element; element = element.parentElement) {
    const { id, localName, parentElement } = element;
    // An id that is unique in the document anchors the path, so the climb can stop here. A
    // repeated id is passed over.
    if (id && document.querySelectorAll(`#${CSS.escape(id)}`).length === 1) {
      path.unshift(`#${CSS.escape(id)}`);
      break;
    }
    // The position counts from 1 among siblings of the same tag: the third of four `li` becomes
    // `li:nth-of-type(3)`, while a lone one stays `li`.
    const alike = Array.from(parentElement?.children ?? []).filter((other) => other.localName === localName);
    path.unshift(alike.length > 1 ? `${localName}:nth-of-type(${alike.indexOf(element) + 1})` : localName);
  }
  return path.join(' > ');
}

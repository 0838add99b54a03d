/** The first element below `from` along a path of names; names go without their namespace. */
export function find(from: Element | undefined, ...path: string[]): Element | undefined {
  return path.reduce<Element | undefined>((parent, name) => findAll(parent, name)[0], from);
}

export function findAll(from: Element | undefined, name: string): Element[] {
  return from ? [...from.children].filter(({ localName }) => localName === name) : [];
}

export function numberOf(element: Element | undefined, name: string): number | undefined {
  const text = element?.getAttribute(name);
  return text ? Number(text) : undefined;
}

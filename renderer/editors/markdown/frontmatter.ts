/*
 * A YAML header passes through the editor as one string: remark-frontmatter reads it into a `yaml`
 * node, the schema holds its text in `rawYaml`, and saving hands that text back to a `yaml` node.
 */
import { $nodeSchema, $remark, $view } from '@milkdown/kit/utils';
import remarkFrontmatter from 'remark-frontmatter';
import { FrontmatterNodeView } from './FrontmatterNodeView';

export const FRONTMATTER_NODE_TYPE = 'frontmatter';

const frontmatterSchema = $nodeSchema(FRONTMATTER_NODE_TYPE, () => ({
  group: 'block',
  atom: true,
  isolating: true,
  selectable: true,
  attrs: { rawYaml: { default: '', validate: 'string' } },
  parseDOM: [
    {
      tag: `div[data-type="${FRONTMATTER_NODE_TYPE}"]`,
      getAttrs: (element) => ({ rawYaml: element.dataset.yaml ?? '' }),
    },
  ],
  // An atom has no content to render, so the text travels in `data-yaml`; `parseDOM` reads the
  // same two attributes, and both sides must change together.
  toDOM: ({ attrs }) => [
    'div',
    { 'data-type': FRONTMATTER_NODE_TYPE, 'data-yaml': attrs.rawYaml, class: 'frontmatter-node' },
  ],
  parseMarkdown: {
    match: ({ type }) => type === 'yaml',
    runner: (state, node, type) => {
      state.addNode(type, { rawYaml: String(node.value ?? '') });
    },
  },
  toMarkdown: {
    match: ({ type }) => type.name === FRONTMATTER_NODE_TYPE,
    runner: (state, node) => {
      // A `yaml` node has a value and no children; remark-frontmatter adds the `---` fences, which
      // `rawYaml` does not hold.
      state.addNode('yaml', undefined, node.attrs.rawYaml);
    },
  },
}));

/** Makes a document's YAML header one block of its own, which comes back as it was written. */
export const frontmatterPlugins = [
  $remark('frontmatter', () => remarkFrontmatter, 'yaml'),
  frontmatterSchema,
  $view(frontmatterSchema.node, () => (node, view, getPosition) => {
    return new FrontmatterNodeView(node, view, getPosition);
  }),
].flat();

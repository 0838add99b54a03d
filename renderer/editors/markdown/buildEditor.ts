import { LanguageDescription } from '@codemirror/language';
import { CrepeBuilder } from '@milkdown/crepe/builder';
import { blockEdit } from '@milkdown/crepe/feature/block-edit';
import { codeMirror } from '@milkdown/crepe/feature/code-mirror';
import { imageBlock } from '@milkdown/crepe/feature/image-block';
import { linkTooltip } from '@milkdown/crepe/feature/link-tooltip';
import { listItem } from '@milkdown/crepe/feature/list-item';
import { table } from '@milkdown/crepe/feature/table';
import { toolbar } from '@milkdown/crepe/feature/toolbar';
import { imageBlockSchema } from '@milkdown/kit/component/image-block';
import { type RenderType, tableBlockConfig } from '@milkdown/kit/component/table-block';
import { trailingConfig } from '@milkdown/kit/plugin/trailing';
import { t } from '../../language';
import { codeEditorLanguageSupport } from '../files/codeEditorLanguageSupport';
import { codeBlockTheme } from './codeBlockTheme';
import { uploadDocumentImage } from './documentImages';
import { drawnImageUrl } from './heldPictures';

/** The languages offered for code blocks. */
export const MARKDOWN_CODE_LANGUAGES = [
  { name: 'JavaScript', alias: 'js' },
  { name: 'TypeScript', alias: 'ts' },
  { name: 'Python', alias: 'python' },
  { name: 'CSS', alias: 'css' },
  { name: 'HTML', alias: 'html' },
  { name: 'JSON', alias: 'json' },
  { name: 'Bash', alias: 'bash' },
] as const;

/** The kit shows these as pictures alone. */
const TABLE_BUTTONS: Record<RenderType, string> = {
  add_row: 'addRow',
  add_col: 'addColumn',
  delete_row: 'deleteRow',
  delete_col: 'deleteColumn',
  align_col_left: 'alignLeft',
  align_col_center: 'alignCenter',
  align_col_right: 'alignRight',
  row_drag_handle: 'moveRow',
  col_drag_handle: 'moveColumn',
};

export interface BuildOptions {
  root: HTMLElement;
  content: string;
  /** From where relative addresses of pictures count in the project. */
  folder?: string;
}

/** The parts of the editing kit that documents need, with our texts. Nothing is drawn yet. */
export function buildEditor({ root, content, folder }: BuildOptions): CrepeBuilder {
  const text = (key: string) => t(`fileEditor.markdown.${key}`);
  const entry = (key: string) => ({ label: text(key) });
  const builder = new CrepeBuilder({ root, defaultValue: content })
    .addFeature(toolbar, {
      boldLabel: text('bold'),
      italicLabel: text('italic'),
      strikethroughLabel: text('strikethrough'),
      codeLabel: text('code'),
      linkLabel: text('link'),
    })
    // A picture for each point would cost a long document a third of a second.
    .addFeature(listItem, { bulletIcon: '•' })
    .addFeature(linkTooltip, { inputPlaceholder: text('linkPlaceholder') })
    .addFeature(imageBlock, {
      onUpload: uploadDocumentImage,
      proxyDomURL: (address) => drawnImageUrl(address, folder, content),
      onImageLoadError: showMissingImage,
      inlineUploadButton: text('upload'),
      inlineUploadPlaceholderText: text('orPasteLink'),
      blockUploadButton: text('upload'),
      blockConfirmButton: t('common.confirm'),
      blockCaptionPlaceholderText: text('caption'),
      blockUploadPlaceholderText: text('orPasteLink'),
    })
    .addFeature(blockEdit, {
      textGroup: {
        label: text('textGroup'),
        text: entry('paragraph'),
        h1: entry('heading1'),
        h2: entry('heading2'),
        h3: entry('heading3'),
        h4: null,
        h5: null,
        h6: null,
        quote: entry('quote'),
        divider: entry('divider'),
      },
      listGroup: {
        label: text('listGroup'),
        bulletList: entry('bulletList'),
        orderedList: entry('orderedList'),
        taskList: entry('taskList'),
      },
      advancedGroup: {
        label: text('insertGroup'),
        image: entry('image'),
        codeBlock: entry('codeBlock'),
        table: entry('table'),
        math: null,
      },
    })
    .addFeature(codeMirror, {
      theme: codeBlockTheme,
      languages: MARKDOWN_CODE_LANGUAGES.map(({ name, alias }) =>
        LanguageDescription.of({
          name,
          alias: [alias],
          load: async () => codeEditorLanguageSupport(`.${alias === 'python' ? 'py' : alias}`)[0]!,
        }),
      ),
      searchPlaceholder: text('searchLanguage'),
      noResultText: text('noLanguage'),
      copyText: text('copy'),
    })
    .addFeature(table);
  builder.editor.config((ctx) => {
    ctx.update(imageBlockSchema.key, keepAltText);
    ctx.update(tableBlockConfig.key, ({ renderButton }) => ({
      renderButton: (type) =>
        `${renderButton(type)}<span class="tl-visually-hidden">${text(TABLE_BUTTONS[type])}</span>`,
    }));
    // Also under a title: what is typed on the empty page of a new document does not belong to it.
    ctx.update(trailingConfig.key, (config) => ({
      ...config,
      shouldAppend: (last) => last?.type.name !== 'paragraph',
    }));
  });
  root.addEventListener('input', takeCaption);
  new ResizeObserver(() => fitPictures(root)).observe(root);
  return builder;
}

/** The kit measures a picture against the page when it has loaded, and never again. */
function fitPictures(root: HTMLElement): void {
  for (const picture of root.querySelectorAll<HTMLImageElement>('.image-wrapper img')) {
    if (picture.naturalWidth > 0) picture.dispatchEvent(new Event('load'));
  }
}

/** The kit stores a caption when it is left or a second after its last letter; a save would come too early. */
function takeCaption({ target }: Event): void {
  if ((target as Element).matches('.caption-input')) target!.dispatchEvent(new Event('blur'));
}

/** Says so where a picture is missing; else there would only be a gap. */
function showMissingImage({ target }: Event): void {
  const frame = (target as HTMLImageElement).parentElement!;
  frame.dataset.missing = t('fileEditor.markdown.missingImage');
  target!.addEventListener('load', () => delete frame.dataset.missing, { once: true });
}

type ImageSchema = Parameters<Parameters<typeof imageBlockSchema.extendSchema>[0]>[0];

/** The kit keeps an image's size, "1.50", where Markdown has its alternative text; here any other text stays. */
function keepAltText(original: ImageSchema): ImageSchema {
  return (ctx) => {
    const schema = original(ctx);
    return {
      ...schema,
      attrs: { ...schema.attrs, alt: { default: '', validate: 'string' } },
      parseMarkdown: {
        ...schema.parseMarkdown,
        runner: (state, node, type) => {
          const text = String(node.alt ?? '');
          const ratio = /^\d\.\d\d$/.test(text) ? Number(text) : 0;
          const attrs = { src: node.url, caption: node.title ?? '', ratio: ratio || 1 };
          state.addNode(type, { ...attrs, alt: ratio ? '' : text });
        },
      },
      toMarkdown: {
        ...schema.toMarkdown,
        runner: (state, { attrs }) => {
          const alt = attrs.alt || (attrs.ratio === 1 ? '' : Number(attrs.ratio).toFixed(2));
          state.openNode('paragraph');
          state.addNode('image', undefined, undefined, { title: attrs.caption || null, url: attrs.src, alt });
          state.closeNode();
        },
      },
    };
  };
}

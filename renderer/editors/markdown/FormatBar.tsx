import { toggleLinkCommand } from '@milkdown/kit/component/link-tooltip';
import type { CmdKey } from '@milkdown/kit/core';
import { redoCommand, undoCommand } from '@milkdown/kit/plugin/history';
import {
  createCodeBlockCommand,
  toggleEmphasisCommand,
  toggleInlineCodeCommand,
  toggleStrongCommand,
  wrapInBlockquoteCommand,
  wrapInBlockTypeCommand,
  wrapInBulletListCommand,
  wrapInHeadingCommand,
  wrapInOrderedListCommand,
} from '@milkdown/kit/preset/commonmark';
import { insertTableCommand, toggleStrikethroughCommand } from '@milkdown/kit/preset/gfm';
import { redoDepth, undoDepth } from '@milkdown/kit/prose/history';
import type { EditorState } from '@milkdown/kit/prose/state';
import {
  Bold,
  ChevronDown,
  Code,
  Image,
  Italic,
  Link,
  List,
  ListOrdered,
  ListTodo,
  type LucideIcon,
  Minus,
  Redo2,
  SquareCode,
  Strikethrough,
  Table,
  TextQuote,
  Undo2,
} from 'lucide-react';
import { Toolbar } from 'radix-ui';
import { useTranslation } from '../../language';
import { Button, IconButton, Menu } from '../../widgets';
import type { RichMarkdownEditor } from './createRichMarkdownEditor';

interface Tool {
  key: string;
  Icon: LucideIcon;
  /** Has its key only once an editor is there. */
  command?: { key: CmdKey<never> };
  payload?: (state: EditorState) => unknown;
  /** The mark it switches. */
  mark?: string;
  /** What it does to blocks: a new table stands behind what is selected and takes the place of nothing. */
  block?: 'change' | 'addTable';
  /** What it inserts, where there is no command. */
  markdown?: string;
  isIdle?: (state: EditorState) => boolean;
}

const tool = <Payload,>(
  key: string,
  Icon: LucideIcon,
  command: { key: CmdKey<Payload> },
  rest: Omit<Partial<Tool>, 'payload'> & { payload?: (state: EditorState) => Payload } = {},
): Tool => ({ key, Icon, command: command as unknown as Tool['command'], ...rest });

const GROUPS: Tool[][] = [
  [
    tool('undo', Undo2, undoCommand, { isIdle: (state) => undoDepth(state) === 0 }),
    tool('redo', Redo2, redoCommand, { isIdle: (state) => redoDepth(state) === 0 }),
  ],
  [
    tool('bold', Bold, toggleStrongCommand, { mark: 'strong' }),
    tool('italic', Italic, toggleEmphasisCommand, { mark: 'emphasis' }),
    tool('strikethrough', Strikethrough, toggleStrikethroughCommand, { mark: 'strike_through' }),
    tool('code', Code, toggleInlineCodeCommand, { mark: 'inlineCode' }),
    tool('link', Link, toggleLinkCommand, { mark: 'link' }),
  ],
  [
    tool('bulletList', List, wrapInBulletListCommand, { block: 'change' }),
    tool('orderedList', ListOrdered, wrapInOrderedListCommand, { block: 'change' }),
    tool('taskList', ListTodo, wrapInBlockTypeCommand, {
      block: 'change',
      payload: ({ schema }) => ({ nodeType: schema.nodes.list_item!, attrs: { checked: false } }),
    }),
    tool('quote', TextQuote, wrapInBlockquoteCommand, { block: 'change' }),
  ],
  [
    { key: 'image', Icon: Image, markdown: '![]()' },
    tool('table', Table, insertTableCommand, { block: 'addTable', payload: () => ({ row: 3, col: 3 }) }),
    tool('codeBlock', SquareCode, createCodeBlockCommand, { block: 'change' }),
    { key: 'divider', Icon: Minus, markdown: '***' },
  ],
];

const HEADINGS = ['paragraph', 'heading1', 'heading2', 'heading3'] as const;

/** What can be done to the text at the caret, in reach of mouse and keyboard. */
export function FormatBar({ editor, state }: { editor: RichMarkdownEditor; state: EditorState }) {
  const { t } = useTranslation();
  const label = (key: string) => t(`fileEditor.markdown.${key}`);
  const { parent } = state.selection.$from;
  const level = parent.type.name === 'heading' ? Number(parent.attrs.level) : 0;

  function use({ command, payload, block, markdown = '' }: Tool) {
    if (!command) {
      editor.insertMarkdown(markdown);
      return editor.focus();
    }
    const isBlockSelected = 'node' in state.selection;
    if (block === 'addTable' || (block && isBlockSelected)) editor.leaveSelection();
    editor.run(command.key, payload?.(state) as never);
    if (block === 'addTable') editor.enterNewTable();
  }

  return (
    <Toolbar.Root className="format-bar" aria-label={label('toolbar')}>
      <Menu
        onClosed={editor.focus}
        trigger={
          <Toolbar.Button asChild>
            <Button tone="quiet" className="format-bar__heading">
              {level > 3 ? `H${level}` : label(HEADINGS[level]!)}
              <ChevronDown size={14} />
            </Button>
          </Toolbar.Button>
        }
        entries={HEADINGS.map((key, depth) => ({
          label: label(key),
          checked: depth === level,
          onSelect: () => editor.run(wrapInHeadingCommand.key, depth),
        }))}
      />
      {GROUPS.map((tools) => (
        <span key={tools[0]!.key} className="format-bar__group">
          {tools.map((entry) => (
            <Toolbar.Button key={entry.key} asChild disabled={entry.isIdle?.(state)}>
              <IconButton
                label={label(entry.key)}
                aria-pressed={entry.mark ? hasMark(state, entry.mark) : undefined}
                onClick={() => use(entry)}
              >
                <entry.Icon size={16} />
              </IconButton>
            </Toolbar.Button>
          ))}
        </span>
      ))}
    </Toolbar.Root>
  );
}

function hasMark({ doc, schema, selection, storedMarks }: EditorState, name: string): boolean {
  const mark = schema.marks[name];
  if (!mark) return false;
  const { from, to, empty, $from } = selection;
  if (empty) return (storedMarks ?? $from.marks()).some(({ type }) => type === mark);
  return doc.rangeHasMark(from, to, mark);
}

/*
 * Draws the toolbar of the Markdown editor: a menu for the heading level and groups of icon
 * buttons described by a table. A click goes through `use`, which runs the tool's editor command
 * or inserts a piece of Markdown. What is pressed, disabled or checked comes from `format`, which
 * the caller supplies; the bar keeps no state of its own.
 */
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
import type { Schema } from '@milkdown/kit/prose/model';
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
import type { Format } from './formatAt';

/**
 * A tool has either a `command`, with an optional `payload`, or `markdown` to insert.
 */
interface Tool {
  key: string;
  Icon: LucideIcon;
  /** Has its key only once an editor is there. */
  command?: { key: CmdKey<never> };
  /**
   * A function, because the schema belongs to a running editor and does not exist yet when the
   * table is built.
   */
  payload?: (schema: Schema) => unknown;
  /** The mark it switches. */
  mark?: string;
  /** What it does to blocks: a new table stands behind what is selected and takes the place of nothing. */
  block?: 'change' | 'addTable';
  /** What it inserts, where there is no command. */
  markdown?: string;
  /**
   * Tells when the button is disabled; a tool without it stays enabled.
   */
  isIdle?: (format: Format) => boolean;
}

/**
 * Checks that the payload fits its command, then drops that type, so that tools with different
 * payloads can stand in one table.
 */
const tool = <Payload,>(
  key: string,
  Icon: LucideIcon,
  command: { key: CmdKey<Payload> },
  rest: Omit<Partial<Tool>, 'payload'> & { payload?: (schema: Schema) => Payload } = {},
): Tool => ({ key, Icon, command: command as unknown as Tool['command'], ...rest });

/**
 * The order here is the order on screen. A group takes the key of its first tool as its React key,
 * so no group may be empty and tool keys must not repeat.
 */
const GROUPS: Tool[][] = [
  [
    tool('undo', Undo2, undoCommand, { isIdle: ({ canUndo }) => !canUndo }),
    tool('redo', Redo2, redoCommand, { isIdle: ({ canRedo }) => !canRedo }),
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
      // A task item is an ordinary list item whose `checked` is set: false gives an open box,
      // while a plain item has null there.
      payload: (schema) => ({ nodeType: schema.nodes.list_item!, attrs: { checked: false } }),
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

/**
 * The index is the heading level, with 0 for a paragraph. Levels above 3 have no entry: the
 * trigger then shows "H4", for instance, and nothing in the menu is checked.
 */
const HEADINGS = ['paragraph', 'heading1', 'heading2', 'heading3'] as const;

/** What can be done to the text at the caret, in reach of mouse and keyboard. */
export function FormatBar({ editor, format }: { editor: RichMarkdownEditor; format: Format }) {
  const { t } = useTranslation();
  const label = (key: string) => t(`fileEditor.markdown.${key}`);
  const { level, marks, isBlockSelected } = format;

  // Runs one tool. The steps depend on their order: the selection is left before the command, and
  // a new table is entered after it.
  function use({ command, payload, block, markdown = '' }: Tool) {
    if (!command) {
      // Tools without a command end here, so nothing below has to allow for a missing one.
      editor.insertMarkdown(markdown);
      return editor.focus();
    }
    // A new table always leaves the selection first, so that it replaces nothing. Other block
    // tools do so only when a whole block is selected, and marks such as bold keep the selection
    // they apply to.
    if (block === 'addTable' || (block && isBlockSelected)) editor.leaveSelection();
    // The payload is made now, from the schema of this editor; the cast matches the type dropped
    // in `tool`.
    editor.run(command.key, payload?.(editor.schema) as never);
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
          // The position in the list is passed as the level; level 0 turns a heading back into a
          // paragraph.
          onSelect: () => editor.run(wrapInHeadingCommand.key, depth),
        }))}
      />
      {GROUPS.map((tools) => (
        <span key={tools[0]!.key} className="format-bar__group">
          {tools.map((entry) => (
            <Toolbar.Button key={entry.key} asChild disabled={entry.isIdle?.(format)}>
              <IconButton
                label={label(entry.key)}
                aria-pressed={entry.mark ? marks.includes(entry.mark) : undefined}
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

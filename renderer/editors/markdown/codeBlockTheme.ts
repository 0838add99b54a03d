/*
 * Gives CodeMirror its colours, both for the frame around the code and for the syntax within it.
 * All of them are CSS variables, so a change of theme needs no new editor.
 */
import { HighlightStyle, syntaxHighlighting } from '@codemirror/language';
import { EditorView } from '@codemirror/view';
import { tags } from '@lezer/highlight';

/**
 * The long selector is for the focused editor, where CodeMirror's own rule is just as specific and
 * would win over the short one. The short one covers an editor without focus.
 */
const SELECTION =
  '&.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground, .cm-selectionBackground';

/** The look of code blocks: in the page's own colours, which follow when its theme changes. */
export const codeBlockTheme = [
  EditorView.theme({
    '.cm-gutters': { color: 'var(--tl-text-faint)' },
    '.cm-activeLine, .cm-activeLineGutter': { background: 'var(--tl-hover)' },
    '.cm-cursor': { borderLeftColor: 'var(--tl-text)' },
    [SELECTION]: { background: 'var(--tl-accent-soft)' },
  }),
  syntaxHighlighting(
    HighlightStyle.define([
      { tag: [tags.keyword, tags.bool, tags.null], color: 'var(--tl-tone-violet)' },
      { tag: [tags.propertyName, tags.attributeName], color: 'var(--tl-tone-blue)' },
      { tag: [tags.tagName, tags.typeName, tags.className], color: 'var(--tl-tone-rose)' },
      { tag: tags.string, color: 'var(--tl-tone-green)' },
      { tag: tags.number, color: 'var(--tl-tone-orange)' },
      { tag: tags.comment, color: 'var(--tl-text-faint)' },
    ]),
  ),
];

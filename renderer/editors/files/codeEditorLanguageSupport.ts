/*
 * Picks the CodeMirror language for a file from its extension. The table holds factories instead
 * of finished languages, so one is built only when a file asks for it, and related extensions
 * share a factory.
 */
import { css } from '@codemirror/lang-css';
import { html } from '@codemirror/lang-html';
import { javascript } from '@codemirror/lang-javascript';
import { json } from '@codemirror/lang-json';
import { python } from '@codemirror/lang-python';
import { xml } from '@codemirror/lang-xml';
import { yaml } from '@codemirror/lang-yaml';
import { LanguageSupport, StreamLanguage } from '@codemirror/language';
import { shell } from '@codemirror/legacy-modes/mode/shell';
import { ownValue } from '../../../common/json';
import { extensionOf } from '../previews/documentKinds';

/**
 * The shell mode is a plain stream parser, so it is wrapped twice to give the same type as the
 * other factories.
 */
const sh = () => new LanguageSupport(StreamLanguage.define(shell));

const CODE_LANGUAGE_BY_EXTENSION: Record<string, () => LanguageSupport> = {
  json,
  js: javascript,
  mjs: javascript,
  cjs: javascript,
  ts: javascript,
  tsx: javascript,
  jsx: javascript,
  css,
  html,
  htm: html,
  py: python,
  xml,
  svg: xml,
  yaml,
  yml: yaml,
  sh,
  bash: sh,
};

/** How a file is highlighted, by its extension; an empty list for one without colours. */
export function codeEditorLanguageSupport(filePath = ''): LanguageSupport[] {
  const language = ownValue(CODE_LANGUAGE_BY_EXTENSION, extensionOf(filePath));
  // A list in both cases, which CodeMirror takes as an extension even when empty.
  return language ? [language()] : [];
}

/** Written without a space to the words around it. */
export const HAN_WORD = '密码|口令|密钥|令牌';
export const WORD = `(?:access|api|secret)[-_]?keys?[-_]?ids?|keys?|tokens?|secrets?|pass[-_]?(?:words?|wd|phrases?|codes?)|(?<=_)pass|pwd|authorization|cookies?|credentials?|${HAN_WORD}`;
const LAST_WORD = new RegExp(`(?:${WORD})$`, 'i');

/** Keys that open nothing: of records, texts, files, keyboards and films. */
const OPEN_KEY =
  /(?:public|primary|foreign|sort|group|cache|lookup|storage|oss|object|files?|row|column|item|node|agent|scope|index|name|head(?:er|ing)|label|title|desc(?:ription)?|body|text|message|i18n|translation|ctrl|meta|shift|alt|hot|shortcut|arrow|chroma|luma|colou?r|music(?:al)?)[-_]?$/i;
/** What "key" may be written in one with: "monkey" is none. */
const JOINED_KEY = /(?:api|auth|access|secret|private|client|license|gateway)$/i;
const OPEN_TOKENS = /(?:design|style|colou?r|css)[-_]?$/i;

export interface Kind {
  /** An everyday word, which prose may follow. */
  isWord: boolean;
  /** Its numbers say how many. */
  isCounted: boolean;
}

/** Whatever a name begins with: "botToken", "x-api-key" and "accessKeySecret" hold secrets too. */
export function kindOf(name: string): Kind | undefined {
  const word = LAST_WORD.exec(name)?.[0];
  if (!word) return undefined;
  const before = name.slice(0, -word.length);
  if (/^keys?$/i.test(word)) {
    const isApart = !/[a-z]$/i.test(before) || (/[a-z]$/.test(before) && word.startsWith('K'));
    if (OPEN_KEY.test(before) || !(isApart || JOINED_KEY.test(before))) return undefined;
  }
  if (/^tokens?$/i.test(word) && OPEN_TOKENS.test(before)) return undefined;
  return {
    isWord: before === '' && !/^(?:p|密码|口令)/i.test(word),
    isCounted: /^(?:key|token|cookie|secret|credential)s$/i.test(word) || /^key$/i.test(name),
  };
}

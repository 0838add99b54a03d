/** To the editor, an address that is its own text is a link. Changed, it would still lead to the old place. */
export function withChangedAddresses(text: string, before: string): string {
  return text.replace(
    /\[((?:\\.|[^\s\\\]])+)\]\(((?:\\.|[^\s()\\]|\([^\s()]*\))+)\)/g,
    (link, label: string, target: string) => {
      const [shown, address] = [withoutEscapes(label), withoutEscapes(target)];
      // A part of it that is bold is a link of its own.
      if (text.split(`](${target})`).length > 2) return link;
      if (
        /^(?:[a-z][a-z\d+.-]+:|[!-9;=?A-~]+@[a-z\d]+(?:[.-]+[a-z\d]+)*$)/i.test(shown) &&
        !/[<>*`]|~~/.test(shown)
      ) {
        return before.includes(`<${address.replace(/^mailto:/, '')}>`) ? `<${shown}>` : link;
      }
      const wasPlain = shown.startsWith('www.') && before.includes(`[${target.slice(7)}](${target})`);
      return wasPlain ? `[${label}](http://${shown})` : link;
    },
  );
}

const withoutEscapes = (text: string) => text.replace(/\\(?=[!-/:-@[-`{-~])/g, '');

/** As most files have them. Not every one can be read so. */
export function withBareAddresses(text: string): string {
  return text
    .replace(/<((?:https?:\/\/|[^\s<>@]+@)[^\s<>]+)>/g, '$1')
    .replace(/\[(www\.[^\s\]]+)\]\(http:\/\/\1\)/g, '$1');
}

/** What is written right behind a plain address belongs to it. */
export function withGrownAddresses(text: string): string {
  return text
    .replace(/<((?:https?:\/\/|[^\s<>@]+@)[^\s<>]+)>([!-)+-;=?-Z^_a-~]+)/g, '<$1$2>')
    .replace(/\[(www\.[^\s\]]+)\]\(http:\/\/\1\)([!-)+-;=?-Z^_a-~]+)/g, '[$1$2](http://$1$2)');
}

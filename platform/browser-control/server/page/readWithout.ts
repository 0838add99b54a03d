/** Runs in the page: what it says besides the article in the editor, whose own words prove nothing. */
export function readWithout(editor: string, title: string) {
  const own = document.querySelector<HTMLElement>(editor)?.innerText;
  const all = document.body.innerText;
  const fields = Array.from(
    document.querySelectorAll<HTMLInputElement>('input, textarea'),
    ({ value }) => value,
  );
  // Pages break long titles into lines.
  const plain = (text: string) => text.replace(/\s+/g, '');
  return {
    address: location.href,
    rest: own ? all.replace(own, '') : all,
    showsTitle: plain([document.title, all, ...fields].join('\n')).includes(plain(title)),
  };
}

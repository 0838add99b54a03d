/*
 * Turns HTML into Markdown for a model and picks up the page title on the way. Added rules shape
 * titles, links, lists and tables, and whole elements that carry no text of the page are dropped.
 */
import TurndownService from 'turndown';

/** What a web page says, without what surrounds its text. */
export function htmlToMarkdown(html: string): { title: string; content: string } {
  let title = '';
  const service = new TurndownService({
    headingStyle: 'atx',
    codeBlockStyle: 'fenced',
    emDelimiter: '*',
    br: '',
  });
  // Read by a model, never shown as a page: signs need no escape.
  service.escape = (text) => text;
  // The first title with text wins, so one inside a later drawing changes nothing. `title` is set
  // only while `turndown` runs and must be read after it.
  service.addRule('title', {
    filter: 'title',
    replacement(_, node) {
      title ||= (node.textContent ?? '').replace(/\s+/g, ' ').trim();
      return '';
    },
  });
  service.addRule('link', {
    filter: (node) => node.nodeName === 'A' && Boolean(node.getAttribute('href')),
    replacement: (text, node) => {
      const address = (node as HTMLElement).getAttribute('href');
      const name = text.replace(/\s+/g, ' ').trim();
      return name ? `[${name}](${address})` : `${address}`;
    },
  });
  service.addRule('list item', {
    filter: 'li',
    // Further lines are indented by two to keep nested lists inside their item: "a\n- b" becomes
    // "- a\n  - b".
    replacement: (text) => `- ${text.trim().replace(/\n/g, '\n  ')}\n`,
  });
  service.addRule('table cell', { filter: ['td', 'th'], replacement: (text) => `${text.trim()} | ` });
  service.addRule('table row', { filter: 'tr', replacement: (text) => `${text.trim()}\n` });
  service.remove(['script', 'style', 'noscript', 'nav', 'footer', 'header', 'img', 'template', 'iframe']);
  const content = service.turndown(html);
  return { title: title || 'Untitled', content: content.replace(/\n{3,}/g, '\n\n').trim() };
}

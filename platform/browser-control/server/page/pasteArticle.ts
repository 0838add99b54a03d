/** Runs in the page: pastes rich text as a user would, but leaves his clipboard alone. */
export async function pasteArticle(selector: string, html: string, text: string): Promise<void> {
  const PICTURES_MS = 25_000;
  const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
  const editor = document.querySelector<HTMLElement>(selector);
  if (!editor) throw new Error('The editor has gone.');
  editor.focus();
  getSelection()?.selectAllChildren(editor);
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/html', html);
  clipboardData.setData('text/plain', text);
  const isUnnoticed = editor.dispatchEvent(
    new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
  );
  // Without a script that takes it the browser does the work, but only for a real press of keys.
  if (isUnnoticed) document.execCommand('insertHTML', false, html);
  await pause(500);
  const isEmpty = !editor.innerText.trim() && !editor.querySelector('img');
  if (isEmpty) throw new Error('编辑器没有接受正文。');
  // The platform takes over the pictures one by one. It gets more time as long as it goes on.
  const countOpen = () => editor.querySelectorAll('img[src^="data:"], img[src^="blob:"]').length;
  let open = countOpen();
  let deadline = Date.now() + PICTURES_MS;
  while (open > 0 && Date.now() < deadline) {
    await pause(300);
    const now = countOpen();
    if (now < open) deadline = Date.now() + PICTURES_MS;
    open = now;
  }
}

/** The plain file chooser, for systems without a dialog of their own. Its facts come from `chooseFiles`. */
export const chooserPage = `<!doctype html>
<html>
<head>
<meta charset="utf-8">
<title>Files</title>
<style>
:root { color-scheme: light dark; --back: light-dark(#ffffff, #1e2024); --line: light-dark(#d9dce4, #2f3238);
  --soft: light-dark(#eeeff2, #2d2f35); --text: light-dark(#1d1e22, #e7e8ec); --dim: light-dark(#666a75, #9a9dab);
  --accent: #6b6bb8; }
* { box-sizing: border-box; }
body { margin: 0; height: 100vh; display: grid; grid-template: auto 1fr auto / 160px 1fr; font: 13px system-ui, sans-serif;
  background: var(--back); color: var(--text); }
header, footer { grid-column: 1 / -1; display: flex; gap: 8px; padding: 10px 12px; align-items: center; }
header { border-bottom: 1px solid var(--line); }
footer { border-top: 1px solid var(--line); }
input, select, button { font: inherit; color: inherit; border: 1px solid var(--line); border-radius: 6px; padding: 5px 10px;
  background: var(--soft); }
input { flex: 1; min-width: 0; }
button:disabled { opacity: .5; }
button.main { background: var(--accent); border-color: var(--accent); color: white; }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 1px; }
nav { border-right: 1px solid var(--line); padding: 8px; overflow: auto; }
nav button { display: block; width: 100%; text-align: left; background: none; border: 0; overflow: hidden; text-overflow: ellipsis; }
nav button:hover { background: var(--soft); }
ul { list-style: none; margin: 0; padding: 6px; overflow: auto; outline: none; }
li { padding: 5px 8px; border-radius: 5px; cursor: default; white-space: nowrap; overflow: hidden; text-overflow: ellipsis; }
li:hover { background: var(--soft); }
li[aria-selected=true] { background: var(--accent); color: white; }
li::before { content: ''; display: inline-block; width: 16px; height: 16px; margin-right: 8px; vertical-align: -3px;
  background: currentColor; opacity: .7; mask: var(--icon); }
li.folder { --icon: url("data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg'><path d='M1 3h5l2 2h7v9H1z'/></svg>"); }
li.file { --icon: url("data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg'><path d='M3 1h7l3 3v11H3z'/></svg>"); }
ul:focus-visible { outline: none; }
p { margin: 0; color: var(--dim); }
</style>
</head>
<body>
<header><button id="up">↑</button><input id="place" spellcheck="false"><button id="make"></button></header>
<nav id="places"></nav>
<ul id="list" role="listbox" tabindex="0"></ul>
<footer><input id="name" spellcheck="false"><p id="note"></p><select id="filter"></select>
<button id="cancel"></button><button id="choose" class="main"></button></footer>
<script>
const zh = navigator.language.startsWith('zh');
const words = zh
  ? { up: '上一级', make: '新建文件夹', cancel: '取消', file: '打开', folder: '选择此文件夹', save: '保存', all: '所有文件',
      folderName: '文件夹名称', replace: '文件已存在，要替换吗？' }
  : { up: 'Up', make: 'New folder', cancel: 'Cancel', file: 'Open', folder: 'Choose this folder', save: 'Save',
      all: 'All files', folderName: 'Name of the folder', replace: 'This file exists. Replace it?' };
const $ = (id) => document.getElementById(id);
let ask, here, chosen = new Set();

async function go(folder) {
  try {
    here = await shell.request('~list', folder, $('filter').value === '' ? [] : ask.filters[$('filter').value].extensions);
  } catch (error) {
    $('note').textContent = error.message;
    return;
  }
  $('note').textContent = '';
  $('place').value = here.folder;
  $('up').disabled = !here.parent;
  chosen = new Set();
  $('list').replaceChildren(...here.entries
    .filter((entry) => entry.isFolder || ask.kind !== 'folder')
    .map((entry) => {
      const row = document.createElement('li');
      row.textContent = entry.name;
      row.className = entry.isFolder ? 'folder' : 'file';
      row.setAttribute('role', 'option');
      row.onclick = (event) => pick(entry, row, event.ctrlKey || event.metaKey);
      row.ondblclick = () => (entry.isFolder ? go(entry.path) : choose());
      return row;
    }));
  refresh();
}

function pick(entry, row, more) {
  if (!(more && ask.multiple)) {
    chosen.clear();
    for (const other of $('list').children) other.setAttribute('aria-selected', false);
  }
  if (ask.kind === 'save' && !entry.isFolder) $('name').value = entry.name;
  if (!chosen.delete(entry)) chosen.add(entry);
  row.setAttribute('aria-selected', chosen.has(entry));
  refresh();
}

function refresh() {
  const files = [...chosen].filter((entry) => !entry.isFolder);
  $('choose').disabled = ask.kind === 'file' ? files.length === 0 : ask.kind === 'save' && !$('name').value.trim();
}

async function choose() {
  const picked = [...chosen];
  if (ask.kind === 'file') return shell.request('~choose', picked.filter((entry) => !entry.isFolder).map((entry) => entry.path));
  if (ask.kind === 'folder') return shell.request('~choose', [picked[0]?.path ?? here.folder]);
  const name = $('name').value.trim();
  const exists = here.entries.some((entry) => entry.name === name);
  if (!exists || confirm(words.replace)) await shell.request('~choose', [here.folder + here.separator + name]);
}

onload = async () => {
  ask = await shell.request('~question');
  for (const id of ['up', 'make', 'cancel']) $(id).textContent = $(id).title = words[id];
  $('choose').textContent = words[ask.kind];
  $('name').hidden = ask.kind !== 'save';
  $('make').hidden = ask.kind === 'file';
  $('note').style.flex = ask.kind === 'save' ? '' : '1';
  $('name').value = ask.name;
  $('filter').hidden = ask.filters.length === 0;
  ask.filters.forEach((filter, i) => $('filter').add(new Option(filter.name, i)));
  $('filter').add(new Option(words.all, ''));
  for (const place of ask.places) {
    const button = document.createElement('button');
    button.textContent = place.name;
    button.onclick = () => go(place.path);
    $('places').append(button);
  }
  $('up').onclick = () => go(here.parent);
  $('place').onchange = () => go($('place').value);
  $('filter').onchange = () => go(here.folder);
  $('name').oninput = refresh;
  $('cancel').onclick = () => shell.request('~choose', []);
  $('choose').onclick = choose;
  $('make').onclick = async () => {
    const name = prompt(words.folderName);
    if (name) await shell.request('~makeFolder', here.folder + here.separator + name).then(go, (error) => ($('note').textContent = error.message));
  };
  $('list').onkeydown = (event) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    const rows = [...$('list').children];
    if (!step || rows.length === 0) return;
    event.preventDefault();
    const next = rows[rows.findIndex((row) => row.getAttribute('aria-selected') === 'true') + step] ?? rows[0];
    next.click();
    next.scrollIntoView({ block: 'nearest' });
  };
  addEventListener('keydown', (event) => {
    if (event.key === 'Escape') $('cancel').click();
    if (event.key === 'Enter' && event.target !== $('place') && !$('choose').disabled) $('choose').click();
  });
  await go(ask.folder);
  (ask.kind === 'save' ? $('name') : $('list')).focus();
};
</script>
</body>
</html>`;

import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { markdownAsText } from './scripts/markdownAsText';

/**
 * The toolbar of the editing kit gives way to its window for links. To see whether that is open, the browser would
 * search all of a text at each new line in it. The window stands beside the text.
 * What can be marked in a chosen picture is named: else the browser looks again at all that is in anything "selected",
 * and so calls a canvas its nodes.
 */
const narrowRules = {
  postcssPlugin: 'narrowRules',
  Once(root: { walkRules(look: (rule: { selector: string }) => void): void }) {
    root.walkRules((rule) => {
      rule.selector = rule.selector
        .replaceAll('.milkdown:has(.milkdown-link', '.milkdown:has(> .milkdown-link')
        .replace('.selected :not(input)::selection', '.selected :is(img, label, span)::selection');
    });
  },
};

/** What every window needs comes in three files, which the browser reads side by side. */
function sideBySide(id: string): string | undefined {
  if (/\/locales\/|\/node_modules\/zod\//.test(id)) return 'texts';
  if (/\/node_modules\/(react|react-dom|react-router|scheduler|@radix-ui|@floating-ui)\//.test(id))
    return 'react';
  return undefined;
}

export default defineConfig({
  root: 'renderer',
  base: './',
  publicDir: false,
  plugins: [react(), markdownAsText],
  css: { postcss: { plugins: [narrowRules] } },
  build: {
    target: 'chrome120',
    chunkSizeWarningLimit: 4000,
    rollupOptions: {
      output: { manualChunks: sideBySide },
      // So the reader of Markdown, which is large, comes with the first page that needs it.
      treeshake: { moduleSideEffects: (id) => !/\/widgets\/markdown\/\w+\.tsx?$/.test(id) },
      onwarn(warning, warn) {
        // Comments for other bundlers, misplaced in packages that we do not write.
        if (warning.code !== 'INVALID_ANNOTATION') warn(warning);
      },
    },
  },
});

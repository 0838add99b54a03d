import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { markdownAsText } from './scripts/markdownAsText';

export default defineConfig({
  root: 'renderer',
  base: './',
  publicDir: false,
  plugins: [react(), markdownAsText],
  build: {
    target: 'chrome120',
    chunkSizeWarningLimit: 4000,
    rollupOptions: {
      onwarn(warning, warn) {
        // Comments for other bundlers, misplaced in packages that we do not write.
        if (warning.code !== 'INVALID_ANNOTATION') warn(warning);
      },
    },
  },
});

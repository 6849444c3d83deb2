import { fileURLToPath } from 'node:url';
import vue from '@vitejs/plugin-vue';
import { defineConfig } from 'electron-vite';
import { licensePackages } from './scripts/license-packages';

/**
 * Resolves against this config's own folder, so the working directory of the build does not
 * matter.
 */
const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));
const bridge = { '@bridge': here('bridge') };

export default defineConfig({
  main: {
    resolve: { alias: bridge },
    build: {
      rollupOptions: { input: here('main/index.ts'), output: { format: 'es', entryFileNames: 'index.js' } },
    },
  },
  preload: {
    resolve: { alias: bridge },
    build: {
      rollupOptions: {
        input: here('bridge/preload.ts'),
        output: { format: 'cjs', entryFileNames: 'preload.cjs' },
      },
    },
  },
  renderer: {
    root: here('renderer'),
    plugins: [
      vue({ template: { compilerOptions: { isCustomElement: (tag) => tag === 'webview' } } }),
      licensePackages(),
    ],
    resolve: { alias: { ...bridge, '@': here('renderer') } },
    build: {
      minify: true,
      rollupOptions: { input: here('renderer/index.html') },
      chunkSizeWarningLimit: 2000,
    },
  },
});

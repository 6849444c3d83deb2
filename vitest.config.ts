import { fileURLToPath } from 'node:url';
import vue from '@vitejs/plugin-vue';
import { defineConfig } from 'vitest/config';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

export default defineConfig({
  plugins: [vue({ template: { compilerOptions: { isCustomElement: (tag) => tag === 'webview' } } })],
  resolve: { alias: { '@bridge': here('bridge'), '@test': here('test'), '@': here('renderer') } },
  test: {
    // The S3 client would like a newer Node in every test file's output.
    env: { AWS_SDK_JS_NODE_VERSION_SUPPORT_WARNING_DISABLED: 'true' },
    // Tests wait for real servers and real keys; a busy machine makes them slow, not wrong.
    testTimeout: 30_000,
    hookTimeout: 30_000,
    expect: { poll: { timeout: 30_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: 'main',
          include: ['{main,bridge,scripts,electron-on-chromium}/**/*.test.ts'],
          environment: 'node',
        },
      },
      {
        extends: true,
        // As Node loads the component kit, its validator is broken and every form passes as valid.
        resolve: { alias: { 'async-validator': 'async-validator/dist-web/index.js' } },
        test: {
          name: 'renderer',
          include: ['renderer/**/*.test.ts'],
          environment: 'happy-dom',
          deps: { optimizer: { client: { enabled: true, include: ['element-plus'], exclude: ['vue'] } } },
        },
      },
      {
        extends: true,
        // These start the built application; each file has its own profile.
        test: { name: 'app', include: ['test/**/*.test.ts'], testTimeout: 120_000, hookTimeout: 60_000 },
      },
      {
        extends: true,
        // One after the other, or they would measure each other.
        test: { name: 'bench', include: ['test/bench/print.ts'], fileParallelism: false },
      },
    ],
  },
});

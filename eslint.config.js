/*
 * Sets the lint rules for the project as a flat config, in which a later entry overrides an
 * earlier one for the files that both match. The shared recommended sets come first, then entries
 * for globals, import order, import zones and unhandled promises. Prettier's entry stands last, so
 * that it can switch off formatting rules that the sets before it turned on.
 */
import { fileURLToPath } from 'node:url';
import js from '@eslint/js';
import prettier from 'eslint-config-prettier';
import importX, { createNodeResolver } from 'eslint-plugin-import-x';
import vue from 'eslint-plugin-vue';
import globals from 'globals';
import ts from 'typescript-eslint';
import { importZones } from './scripts/import-zones.mjs';
import { typedColumns } from './scripts/typed-columns.mjs';

/**
 * Ends in a slash, being the URL of a directory; `${root}tsconfig.json` below relies on that.
 */
const root = fileURLToPath(new URL('.', import.meta.url));

/**
 * The block that hands .vue scripts to the TypeScript parser has to follow the Vue set, whose
 * parser settings it adds to. The rule no-floating-promises needs types and is confined to the
 * source folders, since the parser reports an error for a file that none of the listed projects
 * includes.
 */
export default ts.config(
  { ignores: ['out/', 'node_modules/'] },
  js.configs.recommended,
  ts.configs.recommended,
  vue.configs['flat/recommended'],
  {
    files: ['**/*.vue'],
    languageOptions: { parserOptions: { parser: ts.parser } },
    plugins: { local: { rules: { 'typed-columns': typedColumns } } },
    rules: { 'local/typed-columns': 'error' },
  },
  {
    files: ['renderer/**'],
    languageOptions: { globals: globals.browser },
  },
  {
    files: ['scripts/**', '*.config.*', 'electron-on-chromium/**/*.mjs'],
    languageOptions: { globals: globals.node },
  },
  {
    rules: {
      // TypeScript knows better which names exist.
      'no-undef': 'off',
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
      'vue/block-order': ['error', { order: ['script', 'template', 'style'] }],
    },
  },
  {
    plugins: { 'import-x': importX },
    rules: {
      'import-x/order': [
        'error',
        {
          groups: ['builtin', 'external', 'internal', ['parent', 'sibling', 'index']],
          pathGroups: [
            { pattern: '@bridge/**', group: 'internal', position: 'before' },
            { pattern: '{@,@test}/**', group: 'internal' },
          ],
          pathGroupsExcludedImportTypes: ['builtin'],
          alphabetize: { order: 'asc', caseInsensitive: true },
          'newlines-between': 'never',
        },
      ],
    },
  },
  {
    files: ['{main,bridge,renderer}/**/*.{ts,vue}'],
    ignores: ['**/*.test.ts'],
    settings: {
      'import-x/resolver-next': [
        createNodeResolver({ extensions: ['.ts'], tsconfig: { configFile: `${root}tsconfig.json` } }),
      ],
    },
    rules: { 'import-x/no-restricted-paths': ['error', importZones] },
  },
  {
    files: ['{main,bridge,renderer,test,electron-on-chromium}/**/*.{ts,vue}'],
    languageOptions: {
      parserOptions: {
        project: ['tsconfig.node.json', 'tsconfig.web.json', 'tsconfig.both.json'],
        tsconfigRootDir: root,
        extraFileExtensions: ['.vue'],
      },
    },
    rules: { '@typescript-eslint/no-floating-promises': 'error' },
  },
  prettier,
);

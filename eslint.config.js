/*
 * Lints the TypeScript and Vue code and turns the folder layering into import errors. The table of
 * floors yields a rule block per folder, and one more keeps features out of the static imports of
 * the entry. These blocks all set `no-restricted-imports`, where a later match replaces an earlier
 * one instead of adding to it, so no two of them may cover the same file.
 */
import tseslint from 'typescript-eslint'
import vue from 'eslint-plugin-vue'

// Imports only go down (docs/design.md). A folder may import those of the floors below it, and none beside it.
const floors = [
  ['base'],
  ['i18n'],
  ['records', 'commands', 'components'],
  ['engine', 'charts'],
  ['instruments'],
  ['shell'],
  ['planning', 'data', 'maintenance', 'command-line', 'support'],
  ['live'],
  ['diagnostics'],
]
/**
 * Replaces what the floors would allow: `charts` loses `records` and `commands`. `host` stands on
 * no floor, so its index is -1, and without an entry here `slice(0, -1)` would allow it nearly
 * everything.
 */
const narrowerImports = { charts: ['base', 'i18n', 'components'], host: ['base'] }
const folders = [...floors.flat(), 'host']
const floorRules = folders.map(folder => {
  const floor = floors.findIndex(names => names.includes(folder))
  const allowed = [folder, ...(narrowerImports[folder] ?? floors.slice(0, floor).flat())]
  const forbidden = folders.filter(other => !allowed.includes(other)).join('|')
  // For `i18n` only itself and `base` are allowed; the other folders are refused, except for
  // exactly `@/host/protocol`, which stays open.
  const regex = `^@/(?!host/protocol$)(${forbidden})(/|$)`
  return {
    files: [`src/${folder}/**`],
    ignores: ['**/*.test.ts'],
    rules: {
      'no-restricted-imports': [
        'error',
        { patterns: [{ regex, message: 'Imports only go down; see docs/design.md.' }] },
      ],
    },
  }
})

// The start page waits for all that the entry imports outright.
const features = floors.slice(floors.findIndex(names => names.includes('shell')) + 1).flat()
const entryRule = {
  files: ['src/main.ts'],
  rules: {
    'no-restricted-imports': [
      'error',
      { patterns: [{ regex: `^(@|\\.)/(${features.join('|')})/`, message: 'Load a feature with import().' }] },
    ],
  },
}

export default tseslint.config(
  { ignores: ['dist', 'node_modules', 'public'] },
  ...tseslint.configs.recommended,
  ...vue.configs['flat/recommended'],
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: tseslint.parser } } },
  {
    rules: {
      '@typescript-eslint/no-explicit-any': 'error',
      '@typescript-eslint/no-unused-vars': [
        'error',
        { argsIgnorePattern: '^_', varsIgnorePattern: '^_', caughtErrors: 'none' },
      ],
      'no-console': 'off',
      eqeqeq: ['error', 'always', { null: 'ignore' }],
      // Layout of templates is the formatter's.
      'vue/html-indent': 'off',
      'vue/html-self-closing': 'off',
      'vue/max-attributes-per-line': 'off',
      'vue/singleline-html-element-content-newline': 'off',
      'vue/multiline-html-element-content-newline': 'off',
      'vue/html-closing-bracket-newline': 'off',
      'vue/first-attribute-linebreak': 'off',
      'vue/attributes-order': 'off',
      'vue/require-default-prop': 'off',
      'vue/multi-word-component-names': 'off',
    },
  },
  ...floorRules,
  entryRule,
)

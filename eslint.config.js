import tseslint from 'typescript-eslint'
import vue from 'eslint-plugin-vue'

// Imports only go down (docs/design.md). Each row: the folders of a floor, and what they may not import.
const features = ['planning', 'live', 'data', 'diagnostics', 'maintenance', 'support']
const floors = [
  ['base', 'i18n'],
  ['records', 'commands', 'components'],
  ['engine'],
  ['instruments'],
  ['shell'],
  features,
]
const forbidden = floor => [...floors.slice(floor + 1).flat(), 'host'].map(folder => `@/${folder}/**`)
const floorRules = floors.map((folders, floor) => ({
  files: folders.map(folder => `src/${folder}/**`),
  ignores: ['**/*.test.ts'],
  rules: {
    'no-restricted-imports': [
      'error',
      {
        patterns: [
          { group: [...forbidden(floor), '!@/host/protocol'], message: 'Imports only go down; see docs/design.md.' },
        ],
      },
    ],
  },
}))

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
  {
    files: ['src/host/**'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              group: floors
                .slice(1)
                .flat()
                .map(f => `@/${f}/**`),
              message: 'The host holds no instrument logic.',
            },
          ],
        },
      ],
    },
  },
)

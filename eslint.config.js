import angular from 'angular-eslint';
import tseslint from 'typescript-eslint';

/** The folders of src/app by floors, from the lowest up. Code may import from its own floor and from those below. */
const floors = [
  ['translations'],
  ['frame'],
  ['product'],
  ['areas', 'account', 'orders', 'cart', 'loyalty', 'analytics', 'payments'],
  ['catalog', 'checkout'],
  ['retailer', 'bars', 'start'],
];

/** Files that may also import from the floors above theirs. */
const reachingUp = [
  // The cart shows specials and suggested products with the catalogue's components, and opens the catalogue's dialogs.
  'src/app/cart/cart-line/cart-line.ts',
  'src/app/cart/coupon-cart-line/coupon-cart-line.ts',
  // The shopper's coupons are filtered by the catalogue's tools, and open the catalogue's dialog.
  'src/app/loyalty/my-coupons/my-coupons.ts',
  'src/app/loyalty/coupon-tile.ts',
  // An order may contain a text instead of a product. When it is edited, the catalogue finds the category of the text.
  'src/app/orders/edit/edit-entry.ts',
  // Past orders are listed, shown and bought again with the catalogue's components.
  'src/app/orders/history/**',
  // The specials of loyalty clubs are shown with the catalogue's components.
  'src/app/loyalty/loyalty-specials-list/**',
];

/** Forbids imports from the floors above. Types are allowed, except in `frame`, and so is `import()`. */
const direction = floors.slice(0, -1).map((rooms, floor) => ({
  files: rooms.map(room => `src/app/${room}/**/*.ts`),
  ignores: ['**/*.spec.ts', ...reachingUp],
  rules: {
    '@typescript-eslint/no-restricted-imports': [
      'error',
      {
        patterns: [
          {
            regex: `^(\\.\\./)+(${floors
              .slice(floor + 1)
              .flat()
              .join('|')})/`,
            // `frame` may not even import types from above, because it must not depend on what the shop sells.
            allowTypeImports: !rooms.includes('frame'),
            message:
              'Its folder is on a floor above: move the code down, or declare a hook that the upper folder fills.',
          },
        ],
      },
    ],
  },
}));

export default tseslint.config(
  { ignores: ['dist', '.angular', 'node_modules', 'test-results', 'playwright-report', 'public'] },
  {
    files: ['**/*.ts'],
    extends: [...tseslint.configs.recommended, ...tseslint.configs.stylistic],
    rules: {
      eqeqeq: ['error', 'always', { null: 'ignore' }],
      'no-console': ['error', { allow: ['warn', 'error'] }],
      'max-lines': ['error', { max: 400, skipBlankLines: true, skipComments: true }],
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', ignoreRestSiblings: true }],
      '@typescript-eslint/consistent-type-definitions': ['error', 'interface'],
    },
  },
  {
    files: ['src/**/*.ts'],
    extends: [...angular.configs.tsRecommended],
    processor: angular.processInlineTemplates,
  },
  {
    files: ['src/**/*.ts'],
    ignores: ['**/*.spec.ts'],
    rules: {
      'no-restricted-syntax': [
        'error',
        {
          selector: 'AwaitExpression > ImportExpression',
          message: 'Loading code may fail: use loadWithRetries() or fetchPart().',
        },
      ],
    },
  },
  {
    files: ['src/app/**/*.ts'],
    ignores: ['**/*.spec.ts'],
    rules: {
      'no-restricted-globals': [
        'error',
        {
          globals: ['localStorage', 'sessionStorage'].map(name => ({
            name,
            message: 'Use onDevice or inTab, and list the key in frame/kept.ts.',
          })),
          checkGlobalObject: true,
        },
      ],
    },
  },
  ...direction,
  { files: ['demo/**', 'scripts/**'], rules: { 'no-console': 'off' } },
  {
    files: ['**/*.html'],
    ignores: ['src/index.html'],
    extends: [...angular.configs.templateRecommended, ...angular.configs.templateAccessibility],
    rules: {
      // `uiSref` gives a link its URL, and so makes it focusable and usable by keyboard.
      '@angular-eslint/template/click-events-have-key-events': ['error', { ignoreWithDirectives: ['uiSref'] }],
      // `IconButton` adds the content of elements that have the attribute `icon`.
      '@angular-eslint/template/elements-content': ['error', { allowList: ['icon'] }],
      '@angular-eslint/template/interactive-supports-focus': ['error', { allowList: ['form', 'a'] }],
    },
  },
);

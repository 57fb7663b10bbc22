import angular from 'angular-eslint';
import tseslint from 'typescript-eslint';

/** The rooms of src/app, from the lowest floor up. */
const floors = [
  ['translations'],
  ['frame'],
  ['product'],
  ['areas', 'account', 'orders', 'cart', 'loyalty', 'analytics', 'payments'],
  ['catalog', 'checkout'],
  ['retailer', 'bars', 'start'],
];

/** These reach up all the same. */
const reachingUp = [
  // The cart draws specials and suggested products as the catalogue does, and opens their dialogs.
  'src/app/cart/cart-line/cart-line.ts',
  'src/app/cart/coupon-cart-line/coupon-cart-line.ts',
  // The shopper's coupons are narrowed with the tools of the catalogue, and open its dialog.
  'src/app/loyalty/my-coupons/my-coupons.ts',
  'src/app/loyalty/coupon-tile.ts',
  // A free text of an order gets a product under its category, which the tree knows.
  'src/app/orders/edit/edit-entry.ts',
  // Past orders are listed, shown and bought again with the tools of the catalogue.
  'src/app/orders/history/**',
  // The specials of the loyalty clubs look as they do in the catalogue.
  'src/app/loyalty/loyalty-specials-list/**',
];

/** No room imports from a floor above it; types, but for `frame`, and what `import()` fetches may come from anywhere. */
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
            // The ground doesn't even know what is sold.
            allowTypeImports: !rooms.includes('frame'),
            message: 'It stands on a floor above: move what is needed down, or let the upper room fill a hook.',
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
          message: 'Code may get lost on the way: insist() or fetchPart() asks for it again.',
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
            message: 'What a device keeps stands in the list of frame/kept.ts: use onDevice or inTab.',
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
      // A link to a screen gets its address, and with it focus and keys, from uiSref.
      '@angular-eslint/template/click-events-have-key-events': ['error', { ignoreWithDirectives: ['uiSref'] }],
      // `IconButton` fills it.
      '@angular-eslint/template/elements-content': ['error', { allowList: ['icon'] }],
      '@angular-eslint/template/interactive-supports-focus': ['error', { allowList: ['form', 'a'] }],
    },
  },
);

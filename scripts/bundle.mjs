import { execFileSync } from 'node:child_process';

/**
 * Builds the shop into dist/shop, its first load as one script instead of some seventy. On the way, calls such as
 * `JSON.parse(text)` or `decodeURI(text)` whose answer nobody uses are taken out, even where they were to throw.
 */
export const bundle = () =>
  execFileSync('npx', ['ng', 'build'], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
    env: { ...process.env, NG_BUILD_OPTIMIZE_CHUNKS: 'true' },
  });

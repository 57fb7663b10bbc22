// Everything that must hold before a change lands, cheapest first.
import { spawnSync } from 'node:child_process';

for (const step of ['lint', 'types', 'demo', 'unit', 'build', 'e2e']) {
  console.log(`\n== ${step}`);
  const { status } = spawnSync('npm', ['run', '--silent', step], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (status !== 0) {
    console.error(`\n${step} failed`);
    process.exit(status ?? 1);
  }
}

// Runs all checks that must pass before a change is merged. Lint, type checks and the build run at the same time, and
// then the tests one after another.
import { spawn } from 'node:child_process';

const runStep = (step, stdio) =>
  new Promise(done => {
    console.log(`== ${step}`);
    const child = spawn('npm', ['run', '--silent', step], { stdio, shell: process.platform === 'win32' });
    let output = '';
    for (const stream of [child.stdout, child.stderr]) stream?.on('data', text => (output += text));
    child.on('close', status => done({ step, status, output }));
  });

function exitIfFailed({ step, status, output }) {
  if (output) console.log(`\n== ${step} says\n${output}`);
  if (status === 0) return;
  console.error(`\n${step} failed`);
  process.exit(status ?? 1);
}

(await Promise.all(['lint', 'types', 'build'].map(step => runStep(step, ['ignore', 'pipe', 'pipe'])))).forEach(
  exitIfFailed,
);
for (const step of ['demo', 'unit', 'e2e']) exitIfFailed(await runStep(step, 'inherit'));

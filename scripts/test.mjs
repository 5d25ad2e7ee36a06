// Every check of the project: formatting, lint, types, then all tests.
import { ensureChromium, ensurePackages, run } from './prepare.mjs'

ensurePackages()
ensureChromium()
run('node', ['scripts/check.mjs'])
run('node', ['node_modules/vitest/vitest.mjs', 'run', ...process.argv.slice(2)])

// Every check of the project: formatting, lint, types, then all tests.
import { ensureChromium, ensurePackages, run } from './prepare.mjs'

ensurePackages()
ensureChromium()
run('node', ['scripts/check.mjs'])
// Tests start real servers, whose pictures of pages a program of its own draws.
run('node', ['node_modules/vite/bin/vite.js', 'build', '--config', 'server/vite.config.ts', '--logLevel', 'warn'])
run('node', ['node_modules/vitest/vitest.mjs', 'run', ...process.argv.slice(2)])

// Every check of the project: formatting, lint, types, then all tests. With words or options, only the tests that they name.
import { ensureBrowser, ensurePackages, run } from './prepare.mjs'

const chosen = process.argv.slice(2)
ensurePackages()
ensureBrowser('Chromium')
if (chosen.length === 0) run('node', ['scripts/check.mjs'])
// Tests start real servers, whose pictures of pages a program of its own draws. It is built in a second.
run('node', ['node_modules/vite/bin/vite.js', 'build', '--config', 'server/vite.config.ts', '--logLevel', 'warn'])
run('node', ['node_modules/vitest/vitest.mjs', 'run', ...chosen])

// `npm run bench` runs every benchmark, `npm run bench engine` those whose file name holds the word.
import { ensureBrowser, ensurePackages, run } from './prepare.mjs'

ensurePackages()
ensureBrowser('Chromium')
// What users get counts: the development form of React takes several times as long.
process.env.NODE_ENV = 'production'
run('node', ['node_modules/vitest/vitest.mjs', 'bench', '--run', '--mode', 'production', ...process.argv.slice(2)])

// `npm run bench` runs every benchmark, `npm run bench engine` those whose file name holds the word.
import { ensureChromium, ensurePackages, run } from './prepare.mjs'

ensurePackages()
ensureChromium()
run('node', ['node_modules/vitest/vitest.mjs', 'bench', '--run', ...process.argv.slice(2)])

// Serves the application from its sources; changes show at once.
import { ensurePackages, run } from './prepare.mjs'

ensurePackages()
run('node', ['node_modules/vite/bin/vite.js', ...process.argv.slice(2)])

// Gives the running server three people, a shared document and an organisation to try things with.
import { ensurePackages, run } from './prepare.mjs'

ensurePackages()
const options = ['--outDir', 'build/sample-data', '--logLevel', 'warn']
run('node', ['node_modules/vite/bin/vite.js', 'build', '--ssr', 'server/testing/sample-data.ts', ...options])
await import('../build/sample-data/sample-data.js')

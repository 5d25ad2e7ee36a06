// Builds the application and its server, and starts both on this machine.
import { ensurePackages, run } from './prepare.mjs'

ensurePackages()
run('node', ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn'])
run('node', ['node_modules/vite/bin/vite.js', 'build', '--config', 'server/vite.config.ts', '--logLevel', 'warn'])
await import('../build/server/main.js')

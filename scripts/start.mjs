// Builds the application and its server, and starts both on this machine: again, if the server should ever break.
import { spawn } from 'node:child_process'
import { ensurePackages, run } from './prepare.mjs'

ensurePackages()
run('node', ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn'])
run('node', ['node_modules/vite/bin/vite.js', 'build', '--config', 'server/vite.config.ts', '--logLevel', 'warn'])

let server
let isStopping = false
function start() {
  let isReady = false
  server = spawn(process.execPath, ['build/server/main.js'], { stdio: ['inherit', 'inherit', 'inherit', 'ipc'] })
  server.once('message', () => (isReady = true))
  server.once('exit', (code) => {
    // What can't even start has said why, and would say it for ever.
    if (isStopping || !isReady || code === 0) process.exit(code ?? 1)
    console.error('The server has ended unexpectedly, and starts again.')
    start()
  })
}
start()
for (const signal of ['SIGINT', 'SIGTERM'])
  process.on(signal, () => {
    isStopping = true
    server.kill(signal)
  })

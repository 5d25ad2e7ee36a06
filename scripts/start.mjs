// Builds the application and its server, and starts both on this machine: again, if the server should ever break.
import { spawn } from 'node:child_process'
import { ensurePackages, run } from './prepare.mjs'

const shell = process.ppid
ensurePackages()
run('node', ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn'])
run('node', ['node_modules/vite/bin/vite.js', 'build', '--config', 'server/vite.config.ts', '--logLevel', 'warn'])

/** In milliseconds, after a start that came to nothing: memory may have run out, or the database be starting anew. */
const PAUSE = 5_000

let server
let nextStart
let isStopping = false
let wasEverReady = false
function start() {
  let isReady = false
  nextStart = undefined
  server = spawn(process.execPath, ['build/server/main.js'], { stdio: ['inherit', 'inherit', 'inherit', 'ipc'] })
  server.once('message', () => (isReady = wasEverReady = true))
  server.once('exit', (code) => {
    // What can't even start the first time has said why, and would say it for ever.
    if (isStopping || !wasEverReady || code === 0) process.exit(code ?? 1)
    console.error('The server has ended unexpectedly, and starts again.')
    nextStart = setTimeout(start, isReady ? 0 : PAUSE)
  })
}
start()
function stop() {
  isStopping = true
  // Of one that broke, the database may still run: the next one takes it over, and ends it.
  if (nextStart) {
    clearTimeout(nextStart)
    start()
  }
  // Unlike a signal, this also reaches one that is only starting, and ends none at once on Windows.
  if (server.connected) server.disconnect()
}
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, stop)
// Where npm alone is ended, it ends the shell between us, which tells nobody.
if (process.env.npm_lifecycle_event) setInterval(() => process.ppid !== shell && stop(), 1000).unref()

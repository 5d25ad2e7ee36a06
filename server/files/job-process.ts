import { spawn } from 'node:child_process'
import type { Settings } from '../settings'
import { LIMIT_MEMORY, PROGRAM_KB } from './memory-limit'
import type { Worker } from './worker-pool'

/** In MB: Node sees only how much the machine has, and would tidy up too late. The rest is for what isn't its own. */
const HEAP = Math.round((PROGRAM_KB / 1024) * 0.6)

/** Does jobs in a process of its own, which may break or run out of memory without harm to the server. */
export function startJobProcess({ jobProgram, engineFile, fallbackFonts }: Settings, worker: string): Worker {
  const command = [process.execPath, `--max-old-space-size=${HEAP}`, jobProgram, worker, engineFile, ...fallbackFonts]
  const [program = '', ...rest] =
    process.platform === 'win32' ? command : ['/bin/sh', '-c', `${LIMIT_MEMORY}exec "$0" "$@"`, ...command]
  const child = spawn(program, rest, { stdio: ['ignore', 'ignore', 'inherit', 'ipc'], serialization: 'advanced' })
  // It ends with the server, and keeps nobody from ending.
  child.unref()
  child.channel?.unref()
  return {
    on: (event, listener) => child.on(event, listener),
    // Whatever is wrong with the connection ends the process, too.
    postMessage: (job) => child.send(job as object, () => undefined),
    terminate: () => child.kill('SIGKILL'),
  }
}

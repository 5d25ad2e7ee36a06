import { spawn } from 'node:child_process'

/** Starts a program that ends with this one, and waits until it says what is looked for. */
export function startProgram(command, args, { env, says, stderr = 'pipe' }) {
  const program = spawn(command, args, { stdio: ['ignore', 'pipe', stderr], env: { ...process.env, ...env } })
  process.once('exit', () => program.kill())
  let output = ''
  return new Promise((resolve, reject) => {
    const listen = (data) => {
      output = `${output}${data}`.slice(-10_000)
      const found = says?.exec(output)
      if (found) resolve(found[1])
    }
    program.stdout.on('data', listen)
    program.stderr?.on('data', listen)
    program.once('error', reject)
    program.once('close', () => reject(new Error(`${command} ended:\n${output}`)))
  })
}

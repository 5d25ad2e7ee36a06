// Formatting, lint, types, what nothing uses, the order of folders, and classes that the style sheet lacks.
import { spawn } from 'node:child_process'
import { findForbiddenImports } from './import-order.mjs'
import { findUnknownClasses } from './unknown-classes.mjs'

const checks = {
  lint: ['biome', 'ci', '--colors=off', '--max-diagnostics=40', '.'],
  types: ['tsc', '-p', 'tsconfig.json'],
  'worker types': ['tsc', '-p', 'tsconfig.worker.json'],
  'what nothing uses': ['knip', '--no-progress', '--treat-config-hints-as-errors', '--treat-tag-hints-as-errors'],
}
const results = await Promise.all(
  Object.entries(checks).map(
    ([name, [command, ...args]]) =>
      new Promise((resolve) => {
        const child = spawn(`node_modules/.bin/${command}`, args, { stdio: ['ignore', 'pipe', 'pipe'] })
        let output = ''
        child.stdout.on('data', (data) => (output += data))
        child.stderr.on('data', (data) => (output += data))
        child.on('close', (code) => resolve({ name, code, output }))
      }),
  ),
)
const forbidden = findForbiddenImports()
results.push({ name: 'order of folders', code: forbidden.length, output: forbidden.join('\n') })
const unknown = await findUnknownClasses()
results.push({ name: 'classes that the style sheet lacks', code: unknown.length, output: unknown.join('\n') })

const failed = results.filter((result) => result.code !== 0)
for (const { name, output } of failed) console.error(`${name}:\n${output}`)
console.log(
  failed.length
    ? `failed: ${failed.map((f) => f.name).join(', ')}`
    : 'formatting, lint, types, uses, order and classes: good',
)
process.exit(failed.length ? 1 : 0)

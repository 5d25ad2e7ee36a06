// Formatting, lint, import rules and types, side by side.
import { spawn } from 'node:child_process'
import { writeImportRules } from './import-rules.mjs'

const changed = writeImportRules()
if (changed && process.env.CI) {
  console.error('biome.imports.json was behind the folder table of ARCHITECTURE.md. Commit the new one.')
  process.exit(1)
}

const checks = {
  lint: ['biome', 'ci', '--colors=off', '--max-diagnostics=40', '.'],
  types: ['tsc', '-p', 'tsconfig.json'],
  'worker types': ['tsc', '-p', 'tsconfig.worker.json'],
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
const failed = results.filter((result) => result.code !== 0)
for (const { name, output } of failed) console.error(`${name}:\n${output}`)
console.log(failed.length ? `failed: ${failed.map((f) => f.name).join(', ')}` : 'formatting, lint and types: good')
process.exit(failed.length ? 1 : 0)

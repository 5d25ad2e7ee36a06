import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { findChromium } from './chromium.mjs'

/** Runs a command with its output on the terminal; ends the whole script when it fails. */
export function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit', ...options })
  if (error) console.error(`${command}: ${error.message}`)
  if (status !== 0) process.exit(status ?? 1)
}

/** Installs the packages when there are none yet, or when the lock file has changed since. */
export function ensurePackages() {
  const mark = 'node_modules/.installed-lock'
  const lock = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex')
  if (existsSync(mark) && readFileSync(mark, 'utf8') === lock) return
  run('npm', ['ci'])
  writeFileSync(mark, lock)
}

/** The tests need a real browser. On Debian it comes from the distribution's own packages. */
export function ensureChromium() {
  if (findChromium()) return
  console.log('Chromium is missing: installing it with apt-get.')
  const sudo = process.getuid?.() === 0 ? [] : ['sudo']
  const apt = (...args) => {
    const [command, ...rest] = [...sudo, 'apt-get', ...args]
    run(command, rest, { env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } })
  }
  apt('update')
  apt('install', '-y', '--no-install-recommends', 'chromium', 'fonts-liberation')
  if (findChromium()) return
  console.error('No Chromium found. Install it, or name it in the setting CHROMIUM_PATH.')
  process.exit(1)
}

import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { findChromium } from './chromium.mjs'

/** Runs a command with its output on the terminal; ends the whole script when it fails. */
export function run(command, args) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit' })
  if (error) console.error(`${command}: ${error.message}`)
  if (status !== 0) process.exit(status ?? 1)
}

const packagesIn = (file) => JSON.parse(readFileSync(file, 'utf8')).packages

/** npm notes what it has installed. Optional packages are for other systems. */
function hasPackages() {
  const note = 'node_modules/.package-lock.json'
  if (!existsSync(note)) return false
  // Our changes to packages are made right after installing them.
  const installedAt = statSync(note).mtimeMs
  if (readdirSync('patches').some((name) => statSync(`patches/${name}`).mtimeMs > installedAt)) return false
  const installed = packagesIn(note)
  return Object.entries(packagesIn('package-lock.json')).every(
    ([path, { version, optional }]) => path === '' || optional || installed[path]?.version === version,
  )
}

/** Installs the packages when there are none yet, or when others are wanted since. All of it works in the project's folder. */
export function ensurePackages() {
  process.chdir(fileURLToPath(new URL('..', import.meta.url)))
  // Building and testing need the development packages, also where NODE_ENV says "production".
  if (!hasPackages()) run('npm', ['ci', '--include=dev'])
}

/** The tests need a real browser. On Debian it comes from the distribution's own packages. */
export function ensureChromium() {
  if (existsSync(findChromium() ?? '')) return
  if (!process.env.CHROMIUM_PATH) {
    console.log('Chromium is missing: installing it with apt-get.')
    const [command, ...prefix] = process.getuid?.() === 0 ? ['apt-get'] : ['sudo', 'apt-get']
    const options = { stdio: 'inherit', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
    // An update may fail for a source that Chromium doesn't come from.
    spawnSync(command, [...prefix, 'update'], options)
    spawnSync(command, [...prefix, 'install', '-y', '--no-install-recommends', 'chromium', 'fonts-liberation'], options)
    if (findChromium()) return
  }
  console.error('No Chromium found. Install it, or name its program in the setting CHROMIUM_PATH.')
  process.exit(1)
}

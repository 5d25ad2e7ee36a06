import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { findChromium, findProgram } from './chromium.mjs'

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
  if (hasPackages()) return
  // Windows finds no program "npm", but npm says where it is when it has started us.
  const npm = process.env.npm_execpath ?? ''
  const [command, ...first] = npm.endsWith('npm-cli.js') ? [process.execPath, npm] : ['npm']
  run(command, [...first, 'ci', '--include=dev'])
}

/** On Debian, all of them come from the distribution's own packages. */
const BROWSERS = {
  Chromium: {
    isThere: () => existsSync(findChromium() ?? ''),
    packages: ['chromium', 'fonts-liberation'],
    hint: 'Install it, or name its program in the setting CHROMIUM_PATH.',
  },
  Firefox: {
    isThere: () => findProgram('firefox-esr'),
    packages: ['firefox-esr'],
    hint: 'Install firefox-esr.',
  },
  WebKit: {
    isThere: () => findProgram('WebKitWebDriver') && findProgram('Xvfb'),
    packages: ['webkit2gtk-driver', 'xvfb'],
    hint: 'Install WebKitGTK with its WebKitWebDriver, and Xvfb.',
  },
}

/** The tests need real browsers. */
export function ensureBrowser(name) {
  const { isThere, packages, hint } = BROWSERS[name]
  if (isThere()) return
  if (name !== 'Chromium' || !process.env.CHROMIUM_PATH) {
    console.log(`${name} is missing: installing it with apt-get.`)
    const [command, ...prefix] = process.getuid?.() === 0 ? ['apt-get'] : ['sudo', 'apt-get']
    const options = { stdio: 'inherit', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
    // An update may fail for a source that the browser doesn't come from.
    spawnSync(command, [...prefix, 'update'], options)
    spawnSync(command, [...prefix, 'install', '-y', '--no-install-recommends', ...packages], options)
    if (isThere()) return
  }
  console.error(`No ${name} found. ${hint}`)
  process.exit(1)
}

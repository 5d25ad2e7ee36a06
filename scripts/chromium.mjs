import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** The first of these that is on the path */
export function findProgram(...names) {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find((path) => existsSync(path))
}

/** The browser that the tests drive: the one that CHROMIUM_PATH names, else the first on the path. */
export const findChromium = () =>
  process.env.CHROMIUM_PATH || findProgram('chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable')

/** Every window prepares two pages for the suggestions of its address bar, which cost more than most tests. */
export const leanChromium = ['--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup,PaintHolding,HttpsUpgrades']

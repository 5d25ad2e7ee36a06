// A class that the style sheet doesn't know draws nothing, or the text's colour, and nothing else tells of it.
import { readdirSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { compile } from '@tailwindcss/node'

const SHEET = 'src/ui/style/global.css'

/** The older kits and whatever is given as `style` have a vocabulary of their own. */
const OTHER_WORDS = /^src\/(dev|ui\/(older-kits|style))\//
const STRINGS = /(?<!style=)(?:'([^'\n]*)'|"([^"\n]*)"|`([^`]*)`)/g

function* classListsOf(file) {
  for (const [, single, double, template] of readFileSync(file, 'utf8').matchAll(STRINGS)) {
    yield (single ?? double ?? template.replace(/\$\{[^}]*\}/g, ' ')).split(/\s+/).filter(Boolean)
  }
}

const isClassLike = (name) => /^!?([^\s:;]+:)*-?[a-z]+(-[\w./%[\]()]+)+$/.test(name)
const isColor = (name) => /-\d{2,3}(\/\d+)?$/.test(name)
/** `dark:hover:bg-back-100` is of the family `bg`. */
const familyOf = (name) => /^[!-]*([a-z]*)/.exec(name.split(':').at(-1))[1]

/** Every class of the sources that looks like those of the style sheet, but isn't in it. */
export async function findUnknownClasses() {
  const files = readdirSync('src', { recursive: true })
    .map((path) => `src/${path}`)
    .filter((path) => /\.tsx?$/.test(path) && !/\.test\./.test(path) && !OTHER_WORDS.test(path))
  const lists = files.flatMap((file) => Array.from(classListsOf(file), (names) => ({ file, names })))

  const sheet = await compile(readFileSync(SHEET, 'utf8'), { base: resolve(SHEET, '..'), onDependency() {} })
  const css = sheet.build([...new Set(lists.flatMap(({ names }) => names))])
  const known = new Set(Array.from(css.matchAll(/\.((?:\\.|[\w-])+)/g), ([, name]) => name.replace(/\\(.)/g, '$1')))
  const families = new Set([...known].filter(isClassLike).map(familyOf))

  return lists.flatMap(({ file, names }) => {
    const unknown = names.filter((name) => !known.has(name) && isClassLike(name) && families.has(familyOf(name)))
    // A word alone may be anything: only a colour is surely meant as a class.
    const isClassList = names.some((name) => known.has(name))
    return unknown.filter((name) => isClassList || isColor(name)).map((name) => `${file}: ${name}`)
  })
}

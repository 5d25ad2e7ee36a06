// The tables of ARCHITECTURE.md are the rule: a folder imports only those below it, and so does a room of a folder.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { posix } from 'node:path'

/** What belongs to one folder's inside, and who else may use it. */
const INSIDE = [
  { pattern: /^src\/ui\/composer\//, users: ['ui', 'dev'], name: 'the composer' },
  { pattern: /^src\/ui\/style\/engine\./, users: ['ui', 'dev'], name: 'the style engine' },
  { pattern: /^src\/ui\/older-kits\//, users: ['ui/older-kits', 'dev'], name: 'the older kits' },
]

const IMPORTS = /(?:^|[^.\w])(import|export)\b(\s+type\b)?(?:[^'"`;()]*?\bfrom)?\s*\(?\s*(['"])([^'"\n]+)\3/g

function readTables() {
  const [, section = ''] = readFileSync('ARCHITECTURE.md', 'utf8').split('\n## Folders')
  const text = section.split('\n## ')[0]
  const folders = [...text.matchAll(/^\| `src\/([\w-]+)\/` \|/gm)].map(([, folder]) => folder)
  const rooms = [...text.matchAll(/^\| `([\w-]+)\/` \| (.*) \|$/gm)].map(([, folder, list]) => [
    folder,
    [...list.matchAll(/`([\w.-]+?)\/?`/g)].map(([, room]) => room),
  ])
  return { folders, rooms: new Map(rooms) }
}

const isCode = (path) => /\.tsx?$/.test(path) && !/\.(test|generated)\./.test(path)

function findFile(from, address) {
  const plain = address.split('?')[0]
  const base = plain.startsWith('@/') ? `src/${plain.slice(2)}` : posix.join(posix.dirname(from), plain)
  return [base, `${base}.ts`, `${base}.tsx`].find((path) => /\.\w+$/.test(path) && existsSync(path))
}

function* importsOf(file) {
  for (const [, , type, , address] of readFileSync(file, 'utf8').matchAll(IMPORTS)) {
    const target = /^(@\/|\.)/.test(address) ? findFile(file, address) : undefined
    if (target?.startsWith('src/')) yield { target, isType: type !== undefined }
  }
}

/** Every import that the tables forbid, in words. */
export function findForbiddenImports() {
  const { folders, rooms } = readTables()
  const problems = []
  const place = (list, name, where) => {
    if (list.includes(name)) return list.indexOf(name)
    problems.push(`${where} has no place in the tables of ARCHITECTURE.md`)
    return -1
  }
  const files = readdirSync('src', { recursive: true }).map((path) => posix.join('src', path.replaceAll('\\', '/')))
  for (const file of files.filter(isCode)) {
    const [, folder, room, inner] = file.split('/')
    if (room === undefined) continue
    const isRoomed = rooms.has(folder)
    if (isRoomed) place(rooms.get(folder), room, inner ? `src/${folder}/${room}/` : file)
    for (const { target, isType } of importsOf(file)) {
      const [, targetFolder, targetRoom] = target.split('/')
      if (targetRoom === undefined) continue
      const inside = INSIDE.find(
        ({ pattern, users }) => pattern.test(target) && !users.some((user) => file.startsWith(`src/${user}/`)),
      )
      if (inside) problems.push(`${file} uses ${inside.name} (${target}), which only ${inside.users.join(', ')} may`)
      const isUp =
        folder === targetFolder
          ? // Types may point up within a folder: they are gone when the program runs.
            isRoomed && !isType && rooms.get(folder).indexOf(targetRoom) < rooms.get(folder).indexOf(room)
          : place(folders, targetFolder, `src/${targetFolder}/`) < place(folders, folder, `src/${folder}/`)
      if (isUp) problems.push(`${file} imports ${target}, which stands above it`)
    }
  }
  return [...new Set(problems)]
}

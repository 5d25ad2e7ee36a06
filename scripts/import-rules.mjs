// The folder table of ARCHITECTURE.md is the rule: a folder imports only those below it. This turns it into lint rules.
import { readFileSync, writeFileSync } from 'node:fs'

const target = 'biome.imports.json'

function folders() {
  const section = readFileSync('ARCHITECTURE.md', 'utf8').split('## Folders')[1]?.split('\n## ')[0] ?? ''
  return [...section.matchAll(/^\| `src\/([\w-]+)\/`/gm)].map((match) => match[1])
}

function rules() {
  const order = folders()
  const overrides = order.slice(1).map((folder, index) => ({
    includes: [`src/${folder}/**`],
    linter: {
      rules: {
        style: {
          noRestrictedImports: {
            level: 'error',
            options: {
              patterns: order.slice(0, index + 1).map((upper) => ({
                group: [`@/${upper}/**`, `**/../${upper}/**`],
                message: `${folder}/ stands below ${upper}/`,
              })),
            },
          },
        },
      },
    },
  }))
  return `${JSON.stringify({ overrides }, null, 2)}\n`
}

/** Writes the rules anew; answers whether they had changed. */
export function writeImportRules() {
  const next = rules()
  let present = ''
  try {
    present = readFileSync(target, 'utf8')
  } catch {}
  if (present === next) return false
  writeFileSync(target, next)
  return true
}

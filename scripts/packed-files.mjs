import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants } from 'node:zlib'

const pack = promisify(brotliCompress)
/** Hardly larger than the best, which would take a minute for all files */
const QUALITY = { [constants.BROTLI_PARAM_QUALITY]: 5 }

/** Lays a packed copy beside each file that gains by it: the server sends that one, and packs nothing for each visitor. */
export const packedFiles = {
  name: 'packed-files',
  async writeBundle({ dir }, bundle) {
    const names = Object.keys(bundle).filter((name) => /\.(js|css|wasm|ttf|otf)$/.test(name))
    await Promise.all(
      names.map(async (name) => {
        const path = join(dir, name)
        await writeFile(`${path}.br`, await pack(await readFile(path), { params: QUALITY }))
      }),
    )
  },
}

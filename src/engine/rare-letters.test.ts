import { readFile } from 'node:fs/promises'
import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { drawPageRegion } from './drawing'
import { setFallbackFonts } from './fallback-fonts'
import { loadNodeEngine } from './node-engine'
import { readPlainText } from './page-characters'
import { namedLetterPdf } from './sample-pdf'

const font = async (path: string) => ({
  name: path.replace(/.*\//, ''),
  bytes: new Uint8Array(await readFile(`node_modules/@expo-google-fonts/${path}`)),
})

beforeAll(async () => {
  await loadNodeEngine()
  setFallbackFonts(
    await Promise.all(
      [
        'arimo/400Regular/Arimo_400Regular.ttf',
        'arimo/700Bold/Arimo_700Bold.ttf',
        'tinos/400Regular_Italic/Tinos_400Regular_Italic.ttf',
      ].map(font),
    ),
  )
})

/** What a letter covers, and how the page reads. The file only names its font. */
async function draw(face: string, letter: string, flags?: number) {
  const document = await EngineDocument.open(namedLetterPdf(face, letter, flags))
  const region = { zoom: 1, rotation: 0, left: 0, top: 0, width: 200, height: 300 } as const
  const page = document.page(0)
  const ink = drawPageRegion(page, region, {}, (pixels) =>
    pixels.reduce((sum, part, index) => sum + (index % 4 === 0 && part < 128 ? 1 : 0), 0),
  )
  const text = readPlainText(page)
  document.close()
  return { ink, text }
}

it.each([
  ['Cyrillic', 'Arial', 'afii10032', 'О'],
  ['Polish', 'Helvetica', 'aogonek', 'ą'],
  ['Czech', 'TimesNewRoman,Italic', 'rcaron', 'ř'],
  ['small capitals', 'Garamond', 'Bsmall', 'b'],
])('draws and reads %s of fonts that the file leaves out', async (_, face, letter, text) => {
  const drawn = await draw(face, letter)
  expect(drawn.text).toBe(text)
  expect(drawn.ink).toBeGreaterThan(500)
})

it('keeps weights apart, and shows nothing for what no font has', async () => {
  const [plain, bold] = [await draw('Arial', 'afii10032'), await draw('Arial,Bold', 'afii10032')]
  expect(bold.ink).toBeGreaterThan(plain.ink * 1.3)
  expect((await draw('Arial', 'uniE123')).ink).toBe(0)
})

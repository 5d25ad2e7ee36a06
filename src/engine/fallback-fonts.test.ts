import { readFile } from 'node:fs/promises'
import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { drawPageRegion } from './drawing'
import { setFallbackFonts } from './fallback-fonts'
import { loadNodeEngine } from './node-engine'
import { fontlessPdf } from './sample-pdf'

beforeAll(loadNodeEngine)

const font = async (name: string, path: string) => ({
  name,
  bytes: new Uint8Array(await readFile(`node_modules/${path}`)),
})

/** How much of the page is covered by a character whose font the file doesn't bring along. */
async function ink(...font: Parameters<typeof fontlessPdf>): Promise<number> {
  const document = await EngineDocument.open(fontlessPdf(...font))
  const region = { zoom: 1, rotation: 0, left: 0, top: 0, width: 200, height: 300 } as const
  const dark = drawPageRegion(document.page(0), region, {}, (pixels) =>
    pixels.reduce((sum, part, index) => sum + (index % 4 === 0 && part < 128 ? 1 : 0), 0),
  )
  document.close()
  return dark
}

it('draws letters that the file brings no font for', async () => {
  const korean = () => ink('Korea1', 'UniKS-UCS2-H', 'HYSMyeongJo', 'AC00')
  const japanese = () => ink('Japan1', 'UniJIS-UCS2-H', 'Ryumin', '3042')
  // Japanese doesn't have this character.
  const chinese = () => ink('GB1', 'UniGB-UTF16-H', 'SimSun', '5F55')
  const without = [await korean(), await japanese(), await chinese()]
  setFallbackFonts([
    await font('NotoSansKR-Regular.otf', '@embedpdf/fonts-kr/fonts/NotoSansKR-Regular.otf'),
    await font('NotoSansJP-Regular.otf', '@embedpdf/fonts-jp/fonts/NotoSansJP-Regular.otf'),
    await font('NotoSansHans-Regular.otf', '@embedpdf/fonts-sc/fonts/NotoSansHans-Regular.otf'),
  ])
  const withFonts = [await korean(), await japanese(), await chinese()]
  for (const [index, dark] of withFonts.entries()) expect(dark).toBeGreaterThan((without[index] ?? 0) + 300)
})

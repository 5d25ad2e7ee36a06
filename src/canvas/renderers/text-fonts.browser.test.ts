import { beforeAll, expect, it } from 'vitest'
import { loadFontFileMeasurement } from '@/annotations/font-file-measurement'
import { DEFAULT_FONT_FAMILY } from '@/annotations/records'
import { wrapTextLines } from '@/annotations/text-layout'
import { getTextMeasurement, onTextMeasurementChange } from '@/annotations/text-measurement'
import { registerTextFonts } from './text-fonts'

const TEXTS = {
  latin: 'AVATAR Tokyo: "To measure twice, office by office" costs 5′-8 1/2″ or 12.5 m² – fjord, naïve, Łódź.',
  greek: 'Η ταχεία αλεπού πηδά πάνω από τον σκύλο. Быстрая лиса прыгает через собаку.',
  hebrew: 'שלום עולם, זהו טקסט ארוך למדי with English inside ועוד קצת טקסט',
  japanese: '設計図の寸法を確認してください。AからBまでの長さ、およびカタカナのテスト。',
  korean: '도면의 치수를 확인하십시오. A 지점에서 B 지점까지의 길이.',
}

beforeAll(async () => {
  registerTextFonts()
  const text = Object.values(TEXTS).join('')
  await document.fonts.load(`10px ${DEFAULT_FONT_FAMILY}`, text)
})

it.each(Object.entries(TEXTS))('breaks %s text alike on the page and from the font files', async (_name, text) => {
  const onPage = getTextMeasurement()
  const fromFiles = await loadFontFileMeasurement(text)
  for (const size of [7.2, 10, 16, 33]) {
    const [page, files] = [onPage(size, DEFAULT_FONT_FAMILY), fromFiles(size, DEFAULT_FONT_FAMILY)]
    expect(page(text).width).toBeCloseTo(files(text).width, 1)
    for (let width = size; width < size * 40; width += size * 1.7) {
      expect(wrapTextLines(page, width, text).lines).toEqual(wrapTextLines(files, width, text).lines)
    }
  }
})

it('asks for new measurements when a font arrives', async () => {
  const changed = new Promise<void>((resolve) => onTextMeasurementChange(resolve))
  const before = getTextMeasurement()
  document.fonts.dispatchEvent(new FontFaceSetLoadEvent('loadingdone', { fontfaces: [...document.fonts] }))
  await changed
  expect(getTextMeasurement()).not.toBe(before)
})

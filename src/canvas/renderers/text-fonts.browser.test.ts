import { beforeAll, expect, it, vi } from 'vitest'
import { loadFontFileMeasurement } from '@/annotations/font-file-measurement'
import { DEFAULT_FONT_FAMILY, normalizeAnnotation } from '@/annotations/records'
import { wrapTextLines } from '@/annotations/text-layout'
import { getTextMeasurement } from '@/annotations/text-measurement'
import { fieldLines } from './text/field-lines'
import { registerTextFonts } from './text-fonts'

const TEXTS = {
  latin: 'AVATAR Tokyo: "To measure twice, office by office" costs 5′-8 1/2″ or 12.5 m² – fjord, naïve, Łódź.',
  greek: 'Η ταχεία αλεπού πηδά πάνω από τον σκύλο. Быстрая лиса прыгает через собаку.',
  hebrew: 'שלום עולם, זהו טקסט ארוך למדי with English inside ועוד קצת טקסט',
  japanese: '設計図の寸法を確認してください。AからBまでの長さ、およびカタカナのテスト。',
  chinese: '请检查图纸的尺寸，并记录从A点到B点的长度。',
  korean: '도면의 치수를 확인하십시오. A 지점에서 B 지점까지의 길이.',
}

const beforeFonts = getTextMeasurement()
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

it.each(['Two  words   and Pneumonoultramicroscopic (ones) in "quotes", 50%.', TEXTS.latin, TEXTS.greek, TEXTS.hebrew])(
  'breaks a text where its field does: %s',
  (content) => {
    const text = normalizeAnnotation({ type: 'text', content, strokeWidth: 16 })
    const measure = getTextMeasurement()(16, DEFAULT_FONT_FAMILY)
    for (let width = 40; width < 400; width += 17.3) {
      const lines = wrapTextLines(measure, width, content).lines.map((line) => line.trimEnd())
      expect(fieldLines(text, width).flatMap((paragraph) => paragraph.lines)).toEqual(lines)
    }
  },
)

it('asks for new measurements when a font arrives', async () => {
  await vi.waitFor(() => expect(getTextMeasurement()).not.toBe(beforeFonts))
})

import { beforeAll, expect, it, vi } from 'vitest'
import { loadFontFileMeasurement } from '@/annotations/font-file-measurement'
import { DEFAULT_FONT_FAMILY } from '@/annotations/records'
import { wrapTextLines } from '@/annotations/text-layout'
import { getTextMeasurement } from '@/annotations/text-measurement'
import { TEXT_EDITOR_STYLE } from './text/text-style'
import { toAreaText } from './text/unbroken-words'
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

/** Each letter of a text, and where the browser puts it by itself. */
function lettersInEditor(text: string, width: number, fontSize: number) {
  const editor = document.body.appendChild(document.createElement('div'))
  Object.assign(editor.style, TEXT_EDITOR_STYLE, {
    width: `${width}px`,
    fontSize: `${fontSize}px`,
    fontFamily: DEFAULT_FONT_FAMILY,
  })
  editor.textContent = text
  const range = document.createRange()
  const letters = Array.from(text, (letter, index) => {
    range.setStart(editor.firstChild ?? editor, index)
    range.setEnd(editor.firstChild ?? editor, index + 1)
    return { letter, place: [...range.getClientRects()].at(-1) }
  })
  editor.remove()
  return letters
}

const JOINERS = /\u200c|\u200d|\u035c/g

/** The lines into which the browser breaks a text by itself. */
function linesInEditor(text: string, width: number, fontSize: number): string[] {
  const lines: string[] = []
  let lineTop: number | undefined
  for (const { letter, place } of lettersInEditor(toAreaText(text), width, fontSize)) {
    const top = place?.top ?? lineTop
    if (top !== lineTop) lines.push('')
    lineTop = top
    lines.push(`${lines.pop()}${letter}`)
  }
  return lines.map((line) => line.replaceAll(JOINERS, '').trimEnd())
}

it.each([
  'Two  words   and Pneumonoultramicroscopic (ones) in "quotes", 50%.',
  'Check this日本語の長い文章 and more',
  'A well-known, three-storey semi-detached house',
  'Really?yes, wait…now – or never—ever: 5–6/7 (50%)!done ‚quote‘',
  'Pages 5–6, 2020—2026, 3/4 A-101 (12-3) §5, €20/m² 6?7 “5” 5′6″ ±5 长，5米、6米 14…15',
  'Height ≥30 mm, width ≤5 m, √2 ≈1.4, ✓3 doors →hall, A→施工',
  'Türen und/oder Öffnungen/Fenster, Höhe/Öffnung, двери и/или окна',
  ...Object.values(TEXTS),
])('breaks a text where the text editor does: %s', (text) => {
  const measure = getTextMeasurement()(16, DEFAULT_FONT_FAMILY)
  for (let width = 40; width < 400; width += 17.3) {
    const lines = wrapTextLines(measure, width, text).lines.map((line) => line.trimEnd())
    expect(linesInEditor(text, width, 16)).toEqual(lines)
  }
})

it.each([
  'תאריך 12/03/2026, טלפון 03-1234567, חדרים 5–6',
  'التاريخ 12/03/2026 الغرف ١٢-١٤ و ١٢/٠٣',
  '12/03/2026 A-101 €20 ±5 and/or 5–6',
])('puts each letter where the page has it: %s', (text) => {
  const lefts = (shown: string) =>
    lettersInEditor(shown, 600, 16).flatMap(({ letter, place }) => (letter.match(JOINERS) ? [] : (place?.left ?? 0)))
  const onPage = lefts(text)
  expect(lefts(toAreaText(text)).filter((left, index) => Math.abs(left - (onPage[index] ?? 0)) > 2)).toEqual([])
})

it('asks for new measurements when a font arrives', async () => {
  await vi.waitFor(() => expect(getTextMeasurement()).not.toBe(beforeFonts))
})

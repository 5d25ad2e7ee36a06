// Small PDF files for tests and benchmarks, written by hand so that they hold exactly what a test needs.

export interface SamplePage {
  /** Content stream operators. */
  readonly content?: string
  /** Further entries of the page, in PDF syntax. */
  readonly entries?: string
}

export interface SampleOptions {
  /** Further objects by number, from 1000. A stream is written as [dictionary entries, data]. */
  readonly objects?: Readonly<Record<number, string | readonly [string, string]>>
  /** Further entries of the catalog. */
  readonly catalog?: string
  /** Entries that all pages take from the root of the page tree. */
  readonly inherited?: string
}

const latin1 = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0))

/** A file with these pages. Fonts: /F1 is Helvetica. */
export function samplePdf(pages: readonly SamplePage[], options: SampleOptions = {}): Uint8Array<ArrayBuffer> {
  const { objects = {}, catalog = '', inherited = '/MediaBox[0 0 200 300]' } = options
  const body: [number, string][] = [
    [1, `<</Type/Catalog/Pages 2 0 R${catalog}>>`],
    [3, '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>'],
  ]
  const stream = (entries: string, data: string) => `<<${entries}/Length ${data.length}>>stream\n${data}\nendstream`
  const firstPage = 100_000
  const kids = pages.map((page, index) => {
    const number = firstPage + index * 2
    body.push([
      number,
      `<</Type/Page/Parent 2 0 R${page.content === undefined ? '' : `/Contents ${number + 1} 0 R`}${page.entries ?? ''}>>`,
    ])
    if (page.content !== undefined) body.push([number + 1, stream('', page.content)])
    return `${number} 0 R`
  })
  const resources = inherited.includes('/Resources') ? '' : '/Resources<</Font<</F1 3 0 R>>>>'
  body.push([2, `<</Type/Pages/Count ${pages.length}/Kids[${kids.join(' ')}]${inherited}${resources}>>`])
  for (const [number, object] of Object.entries(objects)) {
    body.push([Number(number), typeof object === 'string' ? object : stream(object[0], object[1])])
  }
  const parts = ['%PDF-1.7\n%\xe2\xe3\xcf\xd3\n']
  let length = parts[0]?.length ?? 0
  const table = ['xref\n0 1\n0000000000 65535 f\r\n']
  for (const [number, object] of body) {
    const text = `${number} 0 obj\n${object}\nendobj\n`
    table.push(`${number} 1\n${`${length}`.padStart(10, '0')} 00000 n\r\n`)
    parts.push(text)
    length += text.length
  }
  const size = Math.max(...body.map(([number]) => number)) + 1
  return latin1(
    `${parts.join('')}${table.join('')}trailer\n<</Size ${size}/Root 1 0 R>>\nstartxref\n${length}\n%%EOF\n`,
  )
}

/** One large character of a font that the file names, but doesn't bring along. */
export function fontlessPdf(ordering: string, encoding: string, face: string, code: string): Uint8Array<ArrayBuffer> {
  const content = `BT /F 100 Tf 20 100 Td <${code}> Tj ET`
  const system = `<</Registry(Adobe)/Ordering(${ordering})/Supplement 1>>`
  const metrics = '/Flags 4/FontBBox[0 0 1000 1000]/ItalicAngle 0/Ascent 800/Descent -200/StemV 80'
  return samplePdf([{ content, entries: '/Resources<</Font<</F 1000 0 R>>>>' }], {
    objects: {
      1000: `<</Type/Font/Subtype/Type0/BaseFont/${face}/Encoding/${encoding}/DescendantFonts[1001 0 R]>>`,
      1001: `<</Type/Font/Subtype/CIDFontType2/BaseFont/${face}/CIDSystemInfo${system}/FontDescriptor 1002 0 R>>`,
      1002: `<</Type/FontDescriptor/FontName/${face}${metrics}>>`,
    },
  })
}

/** One large letter by its name, of a font that the file only names */
export function namedLetterPdf(face: string, letter: string, flags = 32): Uint8Array<ArrayBuffer> {
  const content = 'BT /F 100 Tf 20 100 Td <41> Tj ET'
  const entries = '/Resources<</Font<</F 1000 0 R>>>>'
  const metrics = `/FontBBox[0 0 1000 1000]/ItalicAngle 0/Ascent 800/Descent -200/StemV 80/Flags ${flags}`
  const encoding = `<</BaseEncoding/WinAnsiEncoding/Differences[65/${letter}]>>`
  const objects = {
    1000: `<</Type/Font/Subtype/TrueType/BaseFont/${face}/Encoding ${encoding}/FontDescriptor 1001 0 R>>`,
    1001: `<</Type/FontDescriptor/FontName/${face}${metrics}>>`,
  }
  return samplePdf([{ content, entries }], { objects })
}

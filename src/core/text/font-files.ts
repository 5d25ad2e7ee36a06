// By path, because the packages' own index lists only names.
import hebrew from '../../../node_modules/@embedpdf/fonts-hebrew/fonts/NotoSansHebrew-Regular.ttf?url'
import japanese from '../../../node_modules/@embedpdf/fonts-jp/fonts/NotoSansJP-Regular.otf?url'
import korean from '../../../node_modules/@embedpdf/fonts-kr/fonts/NotoSansKR-Regular.otf?url'
import bold from '../../../node_modules/@embedpdf/fonts-latin/fonts/NotoSans-Bold.ttf?url'
import boldItalic from '../../../node_modules/@embedpdf/fonts-latin/fonts/NotoSans-BoldItalic.ttf?url'
import italic from '../../../node_modules/@embedpdf/fonts-latin/fonts/NotoSans-Italic.ttf?url'
import regular from '../../../node_modules/@embedpdf/fonts-latin/fonts/NotoSans-Regular.ttf?url'
import chinese from '../../../node_modules/@embedpdf/fonts-sc/fonts/NotoSansHans-Regular.otf?url'

/** Addresses of the font files that the application brings along. */
export const FONT_FILES = { regular, bold, italic, boldItalic, hebrew, japanese, chinese, korean } as const

/** For letters that a text's own font lacks, in the order in which they are looked for. */
export const FURTHER_FONT_FILES = [hebrew, japanese, chinese, korean] as const

/**
 * The families that text boxes name, in the order in which a letter is looked for. In their list the Hebrew one stands
 * first, but has a space of its own: without its range it would widen the spaces of every Latin text. No list names a
 * Chinese family, so one of the others has these characters, too.
 */
export const TEXT_FONTS: readonly { family: string; url: string; unicodeRange?: string }[] = [
  { family: 'Noto Sans', url: regular },
  { family: 'Noto Sans Hebrew', url: hebrew, unicodeRange: 'U+0590-05FF, U+20AA, U+FB1D-FB4F' },
  { family: 'Noto Sans JP', url: japanese },
  { family: 'Noto Sans KR', url: chinese, unicodeRange: 'U+3400-9FFF, U+F900-FAFF, U+20000-3FFFF' },
  { family: 'Noto Sans KR', url: korean },
]

/** Makes them known to a page or a worker; the browser fetches each file when a text first needs it. */
export function addTextFonts(fonts: FontFaceSet): FontFace[] {
  const faces = TEXT_FONTS.map(
    ({ family, url, unicodeRange }) => new FontFace(family, `url("${url}")`, unicodeRange ? { unicodeRange } : {}),
  )
  // Of two faces of a family, browsers ask the one first that was added last.
  for (const face of faces.toReversed()) fonts.add(face)
  return faces
}

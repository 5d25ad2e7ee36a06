// By path, because the packages' own index lists only names.
import hebrew from '../../node_modules/@embedpdf/fonts-hebrew/fonts/NotoSansHebrew-Regular.ttf?url'
import japanese from '../../node_modules/@embedpdf/fonts-jp/fonts/NotoSansJP-Regular.otf?url'
import korean from '../../node_modules/@embedpdf/fonts-kr/fonts/NotoSansKR-Regular.otf?url'
import bold from '../../node_modules/@embedpdf/fonts-latin/fonts/NotoSans-Bold.ttf?url'
import boldItalic from '../../node_modules/@embedpdf/fonts-latin/fonts/NotoSans-BoldItalic.ttf?url'
import italic from '../../node_modules/@embedpdf/fonts-latin/fonts/NotoSans-Italic.ttf?url'
import regular from '../../node_modules/@embedpdf/fonts-latin/fonts/NotoSans-Regular.ttf?url'

/** Addresses of the font files that the application brings along. */
export const FONT_FILES = { regular, bold, italic, boldItalic, hebrew, japanese, korean } as const

/**
 * For texts whose own font is missing in the file: addresses of the fonts by their paths. Arimo, Tinos and Cousine are
 * counterparts of what files most often leave out: Arial, Times New Roman and Courier New.
 */
export const FALLBACK_FONT_FILES = import.meta.glob<string>(
  [
    '../../../node_modules/@embedpdf/fonts-{hebrew,jp,kr,sc}/fonts/*-Regular.*',
    '../../../node_modules/@expo-google-fonts/{arimo,tinos,cousine}/{400Regular,700Bold}*/*.ttf',
  ],
  { eager: true, query: '?url', import: 'default' },
)

import { flipVerticalMatrix } from '@/core/geometry/matrices'
import { type Path, transformPath } from '@/core/geometry/path-commands'
import { FONT_FILES, FURTHER_FONT_FILES } from '@/core/text/font-files'
import { textToPathCommands } from '@/core/text/font-outlines'
import dawning from '../../../node_modules/@expo-google-fonts/dawning-of-a-new-day/DawningofaNewDay_400Regular.ttf?url'
import muellerhoff from '../../../node_modules/@expo-google-fonts/herr-von-muellerhoff/400Regular/HerrVonMuellerhoff_400Regular.ttf?url'
import nothing from '../../../node_modules/@expo-google-fonts/nothing-you-could-do/400Regular/NothingYouCouldDo_400Regular.ttf?url'

/** Handwriting for those who type their signature */
export const SIGNATURE_FONTS = {
  '1': { name: 'Nothing You Could Do', url: nothing },
  '2': { name: 'Dawning of a New Day', url: dawning },
  '3': { name: 'Herr Von Muellerhoff', url: muellerhoff },
} as const
export type SignatureFontId = keyof typeof SIGNATURE_FONTS
export const SIGNATURE_FONT_IDS = Object.keys(SIGNATURE_FONTS) as SignatureFontId[]

const FONT_SIZE = 24

/** The handwriting has Latin letters only: a name in others is written in print. */
const PRINT = [FONT_FILES.italic, ...FURTHER_FONT_FILES]

/** The outline of a text as it lies on a page, where y grows upwards; empty for a blank one */
export const typedSignature = async (text: string, font: SignatureFontId): Promise<Path> =>
  transformPath(
    await textToPathCommands([SIGNATURE_FONTS[font].url, ...PRINT])(text.trim(), { fontSize: FONT_SIZE }),
    flipVerticalMatrix(),
  )

import { appConfig } from '@/core/platform/environment'

export interface WebFont {
  readonly family: string
  /** As the list calls them: "regular", "700italic" */
  readonly variants: readonly string[]
  /** Addresses by variant */
  readonly files: Readonly<Record<string, string>>
}

/** The application brings its files along. */
export const DEFAULT_WEB_FONT: WebFont = {
  family: 'Noto Sans',
  variants: ['regular', 'italic', '700', '700italic'],
  files: {},
}

const LIST_ADDRESS = 'https://www.googleapis.com/webfonts/v1/webfonts'
/** They hold pictures in place of letters. */
const PICTURE_FONTS = /\b(?:icons|symbols|emoji)\b/i

let loading: Promise<readonly WebFont[]> | undefined

async function fetchList(key: string): Promise<readonly WebFont[]> {
  const answer = await fetch(`${LIST_ADDRESS}?${new URLSearchParams({ key, sort: 'popularity' })}`)
  if (!answer.ok) throw new Error(`Google Fonts API error: ${answer.status}`)
  const { items }: { readonly items: readonly WebFont[] } = await answer.json()
  return items
    .filter(({ family }) => !PICTURE_FONTS.test(family))
    .map(({ family, variants, files }) => ({ family, variants, files }))
}

/** The public list of fonts, the most used first. Without it there is the one that the application brings along. */
export async function loadWebFonts(): Promise<readonly WebFont[]> {
  const key = appConfig.googleFontsApiKey
  if (!key) return [DEFAULT_WEB_FONT]
  try {
    loading ??= fetchList(key)
    return await loading
  } catch {
    // The next one who asks tries again.
    loading = undefined
    return [DEFAULT_WEB_FONT]
  }
}

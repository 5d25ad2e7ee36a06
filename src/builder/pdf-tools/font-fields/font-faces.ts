import { useEffect, useState } from 'react'
import { FONT_FILES } from '@/core/text/font-files'
import type { FontVariant } from '@/pdf-worker/contract'
import { DEFAULT_WEB_FONT, loadWebFonts, type WebFont } from '../web-fonts'

interface VariantRow {
  /** As the font list calls it */
  readonly key: string
  readonly label: string
  readonly weight: number
  readonly style: 'normal' | 'italic'
}

export const FONT_VARIANTS: Readonly<Record<FontVariant, VariantRow>> = {
  regular: { key: 'regular', label: 'Regular', weight: 400, style: 'normal' },
  bold: { key: '700', label: 'Bold', weight: 700, style: 'normal' },
  italic: { key: 'italic', label: 'Italic', weight: 400, style: 'italic' },
  boldItalic: { key: '700italic', label: 'Bold Italic', weight: 700, style: 'italic' },
}
const VARIANTS = Object.keys(FONT_VARIANTS) as FontVariant[]

/** In the order of the list; every font has at least its regular face. */
function availableVariants({ variants }: WebFont): FontVariant[] {
  const known = variants.flatMap((key) => VARIANTS.filter((variant) => FONT_VARIANTS[variant].key === key))
  return known.length > 0 ? known : ['regular']
}

const fileOf = ({ files }: WebFont, variant: FontVariant) =>
  (files[FONT_VARIANTS[variant].key] ?? files.regular)?.replace(/^http:/, 'https:')

const findFont = async (family: string) => (await loadWebFonts()).find((font) => font.family === family)

/** Where the PDF worker gets the face; undefined for the one that it brings along. */
export async function fontFileUrl(family: string, variant: FontVariant): Promise<string | undefined> {
  const font = await findFont(family)
  return font && fileOf(font, variant)
}

const faces = new Map<string, Promise<unknown>>()

/** Lets the page write in the face; a failed one is asked for anew. */
function loadFace(family: string, url: string, { weight, style }: VariantRow): Promise<unknown> {
  const key = `${family}|${url}`
  const known = faces.get(key)
  if (known) return known
  const face = new FontFace(family, `url("${url}")`, { weight: `${weight}`, style })
  const loading = face.load().then(
    () => document.fonts.add(face),
    () => faces.delete(key),
  )
  faces.set(key, loading)
  return loading
}

export function loadFontFace(font: WebFont, variant: FontVariant = 'regular'): Promise<unknown> {
  const url = font.family === DEFAULT_WEB_FONT.family ? FONT_FILES[variant] : fileOf(font, variant)
  return url ? loadFace(font.family, url, FONT_VARIANTS[variant]) : Promise.resolve()
}

/** The faces that the family has; all, as long as that isn't known */
export function useFontVariants(family: string): readonly FontVariant[] {
  const [variants, setVariants] = useState<readonly FontVariant[]>(VARIANTS)
  useEffect(() => {
    let isOutdated = false
    void findFont(family).then((font) => {
      if (!isOutdated) setVariants(font ? availableVariants(font) : VARIANTS)
    })
    return () => {
      isOutdated = true
    }
  }, [family])
  return variants
}

/** Another value as soon as the page can measure and write in the face */
export function useLoadedFace(family: string, variant: FontVariant): string {
  const [loaded, setLoaded] = useState('')
  useEffect(() => {
    let isOutdated = false
    const load = async () => {
      const font = await findFont(family)
      if (font) await loadFontFace(font, variant)
      if (!isOutdated) setLoaded(`${family} ${variant}`)
    }
    void load()
    return () => {
      isOutdated = true
    }
  }, [family, variant])
  return loaded
}

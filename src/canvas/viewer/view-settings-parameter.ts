import { useEffect } from 'react'
import { replaceLocation, useSearchParam, withSearchParams } from '@/core/navigation/browser-history'
import { base64ToUtf8 } from '@/core/values/base64'
import { updateActiveTab, type ViewSettings } from '@/documents/store/tabs'
import { VIEWER_LAYOUTS } from './layouts'

export const PAGE_FITS = ['page', 'width', 'height']
const MOST_GRID_COLUMNS = 20

const isFlag = (value: unknown) => typeof value === 'boolean'

/** Everybody can write an address: nothing else than these gets into the saved state. */
const ALLOWED: Readonly<Record<keyof ViewSettings, (value: unknown) => boolean>> = {
  pageFit: (value) => PAGE_FITS.includes(String(value)),
  pageLayout: (value) => typeof value === 'string' && Object.hasOwn(VIEWER_LAYOUTS, value),
  pageLayoutGridColumns: (value) =>
    value === 'auto' || (Number.isInteger(value) && Number(value) >= 1 && Number(value) <= MOST_GRID_COLUMNS),
  continuousMode: isFlag,
  horizontalLayout: isFlag,
}

/** Reads settings written as JSON in base64; whatever it doesn't know is left out. */
export function parseViewSettings(text: string): Partial<ViewSettings> {
  try {
    const values: unknown = JSON.parse(base64ToUtf8(text))
    if (typeof values !== 'object' || values === null) return {}
    const allowed = Object.entries(ALLOWED).filter(([key, isAllowed]) => isAllowed(Reflect.get(values, key)))
    return Object.fromEntries(allowed.map(([key]) => [key, Reflect.get(values, key)]))
  } catch {
    return {}
  }
}

/** Links can bring along how the document is to be laid out. */
export function useViewSettingsParameter(): void {
  const text = useSearchParam('viewSettings')
  useEffect(() => {
    if (text === null) return
    const settings = parseViewSettings(text)
    if (Object.keys(settings).length > 0) updateActiveTab(settings)
    replaceLocation(withSearchParams({ viewSettings: null }))
  }, [text])
}

// The paper of a sheet that somebody has laid out

import type { Layout } from '../records'

interface PlotSettings {
  readonly paperWidth: number
  readonly paperHeight: number
  /** In quarter turns */
  readonly paperRotation: number
  /** In millimetres, of the paper before it is turned */
  readonly unprintableMargin: {
    readonly left: number
    readonly bottom: number
    readonly right: number
    readonly top: number
  }
  readonly minLimits: { readonly x: number; readonly y: number }
  readonly maxLimits: { readonly x: number; readonly y: number }
}

/**
 * The paper as it lies under the layout, in the layout's units, whose origin is the corner of what can be printed. Some
 * programs leave the size of an empty drawing there: then it follows from the paper.
 */
export function paperOf(settings: PlotSettings, unit: number): Layout['paper'] {
  const { paperWidth, paperHeight, paperRotation, unprintableMargin: margin, minLimits, maxLimits } = settings
  const turns = ((paperRotation % 4) + 4) % 4
  const isTurned = turns % 2 === 1
  const [width, height] = (isTurned ? [paperHeight, paperWidth] : [paperWidth, paperHeight]).map((side) => side / unit)
  const corners = [
    [margin.left, margin.bottom],
    [margin.top, margin.left],
    [margin.right, margin.top],
    [margin.bottom, margin.right],
  ] as const
  const [left, bottom] = corners[turns] ?? corners[0]
  const own = { width: maxLimits.x - minLimits.x, height: maxLimits.y - minLimits.y }
  const isSame = (a: number, b = 0) => Math.abs(a / b - 1) < 0.01
  if (isSame(own.width, width) && isSame(own.height, height)) return { left: minLimits.x, bottom: minLimits.y, ...own }
  return { left: -left / unit, bottom: -bottom / unit, width: width ?? 0, height: height ?? 0 }
}

/** What stands for a printer in layouts that nobody has touched */
const NO_PRINTER = /^(none_device|none|ninguno|нет|keiner?|aucune?|nessuno|brak|nenhum|geen|无|なし|없음)?$/i

/** Programs open such a part of a new sheet as a window. */
const FIRST_WINDOW = 0.8

export function isFirstWindow(
  window: { readonly width: number; readonly height: number },
  { paperWidth, paperHeight, paperRotation, unprintableMargin: margin }: PlotSettings,
  unit: number,
): boolean {
  const sides = [paperWidth - margin.left - margin.right, paperHeight - margin.bottom - margin.top]
  if (paperRotation % 2) sides.reverse()
  const isPart = (length: number, side = 0) => Math.abs((length * unit) / side - FIRST_WINDOW) < 0.005
  return isPart(window.width, sides[0]) && isPart(window.height, sides[1])
}

export const hasPrinter = (name: string) => !NO_PRINTER.test(name.trim())

import type { Reaches } from '../reach'
import type { Drawing } from '../records'
import { refuseBlank } from '../refusals'
import { findLastSeen } from './last-seen'
import { findSeen, isUsed, plotLayout, settleUnit } from './layout-sheets'
import { assumedRuler, findRuler, findWritten, unitOfSheets } from './lengths'
import { plotModel } from './model-sheets'
import { findParts } from './parts'
import { packScraps } from './scraps'
import type { Sheet, SurveyedDrawing } from './sheet-records'

/**
 * The pages of a drawing: one for each sheet that somebody has laid out, then whatever of the model stands on none of them,
 * and at last what lies scattered beside all that.
 */
export function findSheets(read: Drawing, reaches: Reaches): Sheet[] {
  const drawing = { ...read, unit: unitOfSheets(read) }
  const { things } = drawing.model
  const written = findWritten(things, reaches)
  const found = { reaches, parts: findParts(things, reaches) }
  const layouts = drawing.layouts.filter((layout) => isUsed(layout, found)).map((layout) => settleUnit(layout, found))
  const known = findRuler(written, drawing)
  const ruler = known ?? assumedRuler(drawing, layouts)
  const surveyed: SurveyedDrawing = { ...drawing, ...found, written, known, ruler, isTrue: true }
  // Sheets have views of their own.
  const isOnSheets = layouts.some(({ windows }) => windows.some((window) => findSeen(window, found.parts).length > 0))
  const model = isOnSheets ? undefined : findLastSeen(drawing, found)
  const plotted = [
    ...layouts.map((layout) => plotLayout(layout, surveyed)),
    model
      ? plotModel([], { ...surveyed, model, parts: findParts(model.things, reaches), written: [], isTrue: false })
      : plotModel(layouts, surveyed),
  ]
  const sheets = [...plotted.flatMap(({ pages }) => pages), ...packScraps(plotted.flatMap(({ scraps }) => scraps))]
  refuseBlank(drawing, surveyed.parts, sheets.length)
  return sheets
}

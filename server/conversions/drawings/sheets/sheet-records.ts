import type { Matrix2D } from '@/core/geometry/matrices'
import type { EdgeRect } from '@/core/geometry/rectangles'
import type { Reaches } from '../reach'
import type { Drawing, Inks, Thing, Window } from '../records'
import type { PlacedLength, Ruler } from './lengths'
import type { DrawnPart } from './parts'

/** How far things reach, and those of the model */
export interface FoundParts {
  readonly reaches: Reaches
  readonly parts: readonly DrawnPart[]
}

/** A drawing, and what is found out about its model once for all sheets */
export interface SurveyedDrawing extends Drawing, FoundParts {
  readonly written: readonly PlacedLength[]
  /** By all that is written on it, unless that contradicts itself */
  readonly known: Ruler | undefined
  /** Where nothing is written nearby */
  readonly ruler: Ruler
  /** Whether lengths are as long as they look: not at an angle */
  readonly isTrue: boolean
}

/** A part of a page, and how long things are there */
export interface ScaledArea {
  readonly box: EdgeRect
  readonly ruler: Ruler
  /** Points on the page for each unit of the drawing */
  readonly scale: number
}

/** What of a layout or of the model is seen on a page, and where */
export interface SheetPart {
  readonly things: readonly Thing[]
  readonly windows: readonly Window[]
  readonly toPage: Matrix2D
  /** On the page: what lies around it belongs to other sheets. */
  readonly region: EdgeRect
  readonly inks: Inks
  readonly areas: readonly ScaledArea[]
}

export interface Sheet {
  /** In points */
  readonly width: number
  readonly height: number
  readonly parts: readonly SheetPart[]
}

/** The sheets of a layout or of the model, and what lies beside them */
export interface Plotted {
  readonly pages: readonly Sheet[]
  readonly scraps: readonly SheetPart[]
}

// A drawing of a CAD program as it is drawn here: in its own units, y growing upwards. `reading/` makes it of a file.

import type { Matrix2D } from '@/core/geometry/matrices'
import type { Path } from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import type { Pixels } from '@/pdf-worker/pixel-pictures'
import type { Sight } from './curves'

/** "#rrggbb", or its number in the table that all drawings share: what is plotted in black keeps colours of the first kind. */
export type Color = string | number

/** Lengths of strokes, of gaps (below 0) and of dots (0), one after the other. Empty for a line without gaps */
export type Dashes = readonly number[]

export interface Layer {
  readonly name: string
  readonly color: Color
  /** In millimetres */
  readonly width: number
  readonly dashes: Dashes
  readonly isFrozen: boolean
  /** Neither switched off nor kept from the paper */
  readonly isPlotted: boolean
}

/** What stands in the thing itself, or is taken from its layer, or from the insert of its block */
type Inherited<T> = T | 'layer' | 'block'

export interface Look {
  readonly layer: Layer
  readonly color: Inherited<Color>
  readonly width: Inherited<number>
  readonly dashes: Inherited<Dashes>
  readonly dashScale: number
  readonly opacity: number
}

export interface TextFont {
  readonly family: 'sans' | 'serif' | 'mono'
  readonly isBold: boolean
  readonly isItalic: boolean
  /** How wide its letters are beside those of the font that stands in for it */
  readonly width: number
  /** Drawn with a pen: such fonts are lines without a breadth. */
  readonly isOfStrokes: boolean
  /** Its letters are the signs of tolerances. */
  readonly isOfSigns: boolean
}

/** How letters stand, besides their place */
interface TextStyle {
  readonly font: TextFont
  /** Of capital letters */
  readonly height: number
  readonly width: number
  /** In radians */
  readonly slant: number
}

export interface TextLine extends TextStyle {
  readonly kind: 'line'
  readonly text: string
  /** From the line's own place, with its baseline along x, to the drawing. Its anchor is the origin. */
  readonly place: Matrix2D
  /** Where the letters begin */
  readonly start: Point
  /** How far they reach; 0 where the file doesn't say it */
  readonly length: number
  /** Which part of the letters lies before the anchor, and how many heights below it: where their length isn't known */
  readonly before: number
  readonly below: number
}

export interface Paragraphs extends TextStyle {
  readonly kind: 'paragraphs'
  /** With its formatting codes */
  readonly text: string
  /** From the text's own place, with its lines along x, to the drawing. Its anchor is the origin. */
  readonly place: Matrix2D
  /** Which part of it lies left of the anchor and above it: 0, 0.5 or 1 */
  readonly anchor: Point
  /** Where lines break; 0 for nowhere */
  readonly breadth: number
  /** Side by side, each as broad as that; the heights of the first ones, where somebody has set them */
  readonly columns?: { readonly count: number; readonly gap: number; readonly heights: readonly number[] } | undefined
  /** From line to line, in parts of the usual distance */
  readonly spacing: number
  /** How large it came out in its own font; 0 where the file doesn't say it */
  readonly size: Point
  readonly ground?: { readonly color: Color; readonly margin: number } | undefined
  /** How far from the letters lines run around them */
  readonly frame?: number
}

export interface PatternLine {
  readonly angle: number
  readonly base: Point
  /** From one line to the next */
  readonly offset: Point
  readonly dashes: Dashes
}

export interface Hatching {
  readonly kind: 'hatching'
  readonly place: Matrix2D
  /** Where it is seen from elsewhere than above */
  readonly placeFrom: (sight: Sight) => Matrix2D
  /** Closed. What lies in an even number of them is free. */
  readonly rings: readonly Path[]
  /** Boxes around texts: they only make holes. */
  readonly holes: readonly Path[]
  readonly lines: readonly PatternLine[]
  readonly isFilled: boolean
  /** Between which the filling changes, in place of its own colour */
  readonly colors: readonly Color[]
}

/** A length that is written on the drawing, and what it spans */
export interface WrittenLength {
  readonly text: string
  readonly length: number
  /** Of its letters */
  readonly height: number
}

export interface Insert {
  readonly kind: 'insert'
  readonly block: Block
  /** Where the block stands: several times in rows and columns */
  readonly places: readonly Matrix2D[]
  /** The same from elsewhere, also where it stands at a height or in a plane of its own */
  readonly seenFrom?: (sight: Sight) => readonly Sight[]
  /** In the block's own place: nothing else of it is seen. */
  readonly outline?: Path | undefined
  /** Texts that belong to it, in the drawing's place */
  readonly texts: readonly Thing[]
  /** Of a dimension */
  readonly written?: readonly WrittenLength[]
}

type SeenFrom = (sight: Sight) => Path

export type Shape =
  /** With a width of its own, in the drawing's units. What doesn't lie on the ground is seen elsewhere from the side. */
  | { readonly kind: 'stroke'; readonly path: Path; readonly breadth?: number; readonly seenFrom?: SeenFrom }
  | { readonly kind: 'area'; readonly path: Path }
  /** The edges of a solid one, or of a region, from above and from elsewhere */
  | { readonly kind: 'body'; readonly path: Path; readonly seenFrom: SeenFrom }
  /** White, whatever lies below it */
  | { readonly kind: 'cover'; readonly path: Path }
  /** A picture or drawing that lies elsewhere: its outline, or only where it begins, and its name */
  | { readonly kind: 'missing'; readonly path: Path; readonly name: string }
  /** The matrix leads from a square of one unit to where it stands. */
  | { readonly kind: 'picture'; readonly picture: Pixels; readonly place: Matrix2D }
  | { readonly kind: 'point'; readonly at: Point }
  /** Without an end, or with none on either side */
  | { readonly kind: 'endless'; readonly from: Point; readonly direction: Point; readonly isHalf: boolean }
  | TextLine
  | Paragraphs
  | Hatching
  | Insert

export type Thing = Look & Shape

export interface Block {
  /** In the order in which they are drawn. Read when they are first asked for */
  readonly things: readonly Thing[]
}

/** Through which a sheet shows the model */
export interface Window {
  readonly look: Look
  /** What of the model it shows */
  readonly model: Block
  /** Its outline is drawn. */
  readonly hasFrame: boolean
  /** On the sheet */
  readonly outline: Path
  /** From the model to the sheet */
  readonly view: Matrix2D
  /** Where a unit of height leads to on the sheet: nowhere, seen from above */
  readonly lift: Point
  readonly frozen: ReadonlySet<Layer>
}

/** The colours of the drawing, black alone, or black with grey areas. True colours stay what they are. */
export type Inks = 'own' | 'black' | 'grey'

export interface Layout {
  /** Without its windows */
  readonly block: Block
  readonly windows: readonly Window[]
  /** As it is turned, in the layout's units; 0 wide where nobody has ever chosen one */
  readonly paper: { readonly left: number; readonly bottom: number; readonly width: number; readonly height: number }
  /** How long a unit of the layout is on paper, in millimetres */
  readonly unit: number
  readonly inks: Inks
  /** It holds nothing but the window that programs open on each new sheet. */
  readonly isAsMade: boolean
  readonly hasPrinter: boolean
}

export interface Drawing {
  readonly model: Block
  /** From where somebody has last seen it, if at an angle */
  readonly sight?: Sight | undefined
  /** Of the model where it stands on no sheet */
  readonly inks: Inks
  /** In the order of their tabs */
  readonly layouts: readonly Layout[]
  readonly dashScale: number
  /** Dashes are as long on the sheet in all of its windows. */
  readonly hasEqualDashes: boolean
  readonly pointLook: number
  readonly pointSize: number
  /** What the file says of its units: a number of its own, which is often wrong */
  readonly unit: number
  readonly isMetric: boolean
  /** Kinds of things that can't be drawn, by their names in the file: mostly what special programs keep */
  readonly undrawn: ReadonlySet<string>
}

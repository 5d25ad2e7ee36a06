// The workers are compiled without the bundler's own types; this is the part of them that they use.
declare module '*?url' {
  const address: string
  export default address
}

/** As much of the font parser as the application uses; it comes without types. */
declare module 'opentype.js' {
  export class Font {
    constructor(parts: {
      readonly familyName: string
      readonly styleName: string
      readonly unitsPerEm: number
      readonly ascender: number
      readonly descender: number
      readonly glyphs: readonly Glyph[]
    })
    readonly ascender: number
    readonly descender: number
    readonly unitsPerEm: number
    /** 0 where the font has no glyph for the character. */
    charToGlyphIndex(character: string): number
    charToGlyph(character: string): Glyph
    toArrayBuffer(): ArrayBuffer
    getAdvanceWidth(text: string, fontSize: number, options?: object): number
    getPath(
      text: string,
      x: number,
      y: number,
      fontSize: number,
    ): { commands: import('./core/geometry/path-commands').PathCommand[] }
    /** Answers where the next text would start. */
    forEachGlyph(
      text: string,
      x: number,
      y: number,
      fontSize: number,
      options: object,
      visit: (glyph: Glyph, x: number, y: number) => void,
    ): number
  }
  export class Path {}
  export class Glyph {
    constructor(parts: {
      readonly name: string
      readonly unicode: number
      readonly advanceWidth: number | undefined
      readonly path: Path
    })
    readonly index: number
    readonly advanceWidth?: number
    readonly path: Path
    getBoundingBox(): { readonly x1: number; readonly x2: number }
    getPath(
      x: number,
      y: number,
      fontSize: number,
      options: object,
      font: Font,
    ): { commands: import('./core/geometry/path-commands').PathCommand[] }
  }
  export function parse(bytes: ArrayBuffer): Font
}

declare module 'gifenc' {
  type Palette = number[][]
  type Format = 'rgb565' | 'rgb444' | 'rgba4444'
  export function quantize(
    rgba: Uint8ClampedArray,
    colors: number,
    options?: { format?: Format; oneBitAlpha?: boolean },
  ): Palette
  export function applyPalette(rgba: Uint8ClampedArray, palette: Palette, format?: Format): Uint8Array
  export function GIFEncoder(): {
    writeFrame(
      pixels: Uint8Array,
      width: number,
      height: number,
      options: { palette: Palette; delay?: number; transparent?: boolean; transparentIndex?: number; dispose?: number },
    ): void
    finish(): void
    bytes(): Uint8Array<ArrayBuffer>
  }
}

/** The package names its types where compilers don't look. */
declare module 'fake-indexeddb/auto'

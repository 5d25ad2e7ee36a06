import { type ComponentProps, createContext, useContext } from 'react'
import { createPortal } from 'react-dom'
import { composeMatrices, type Matrix2D, toCssMatrix, translationMatrix } from '@/core/geometry/matrices'
import { type EdgeRect, rectToBox } from '@/core/geometry/rectangles'

interface HtmlLayers {
  readonly front: HTMLElement | null
  /** Where the levels of a page's own drawings lie that can't be part of its SVG element, and those of its words above */
  readonly markups: HTMLElement | null
  readonly words: HTMLElement | null
  /** Over the page's drawings: what is taken from them to be moved, and above it what the tools draw */
  readonly moving: HTMLElement | null
  readonly tools: HTMLElement | null
}

export const HtmlLayersContext = createContext<HtmlLayers>({
  front: null,
  markups: null,
  words: null,
  moving: null,
  tools: null,
})

interface ForeignObjectProps extends ComponentProps<'div'> {
  readonly box: EdgeRect<'page'>
  /** Applied before the box is put in its place */
  readonly transform?: Matrix2D
}

/**
 * Shows HTML at a place of the page. All of a page shares one layer: browsers draw SVG's own foreign objects slowly, and
 * some of them in the wrong place.
 */
export function ForeignObject({ box, transform, style, ...rest }: ForeignObjectProps) {
  const { front } = useContext(HtmlLayersContext)
  if (!front) return null
  const { left, top, width, height } = rectToBox(box)
  const place = composeMatrices(...(transform ? [transform] : []), translationMatrix(left, top))
  return createPortal(
    <div
      style={{
        position: 'absolute',
        top: 0,
        left: 0,
        width,
        height,
        transformOrigin: '0 0',
        transform: toCssMatrix(place),
        ...style,
      }}
      {...rest}
    />,
    front,
  )
}

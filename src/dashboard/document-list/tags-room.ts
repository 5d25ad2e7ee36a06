import { createContext, use } from 'react'

/** Pixels that each line has for its tags. The head has measured them: to measure every line would take too long. */
export const TagsRoom = createContext(0)
export const useTagsRoom = (): number => use(TagsRoom)

/** Around the words of a tag, and behind each */
const AROUND = 16
const GAP = 4
/** So wide a tag is cut off: it would hide all others. */
const WIDEST = 128
/** For how many more there are */
const REMAINDER = 40

const widths = new Map<string, number>()
let context: CanvasRenderingContext2D | null | undefined

function widthOf(tag: string): number {
  let width = widths.get(tag)
  if (width === undefined) {
    context ??= document.createElement('canvas').getContext('2d')
    if (context) context.font = `600 11px ${getComputedStyle(document.body).fontFamily}`
    width = Math.min(WIDEST, (context?.measureText(tag).width ?? 0) + AROUND)
    widths.set(tag, width)
  }
  return width
}

/** For the name of the column, and for the button that adds the first tag */
const LEAST = 84

/** Pixels that the longest line of tags takes, with the gap behind its last one. What lies beyond is for the names. */
export const tagsNeed = (lines: readonly { readonly tags?: readonly string[] | undefined }[]): number =>
  lines.reduce((most, { tags = [] }) => {
    return Math.max(most, Math.ceil(tags.reduce((sum, tag) => sum + widthOf(tag) + GAP, 2)))
  }, LEAST)

/** How many of the tags fit */
export function fitTags(tags: readonly string[], room: number): number {
  let end = 0
  for (const [index, tag] of tags.entries()) {
    end += widthOf(tag)
    const isLast = index === tags.length - 1
    if (end + (isLast ? 0 : REMAINDER) > room) return index
    end += GAP
  }
  return tags.length
}

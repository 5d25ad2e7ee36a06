import type { EngineDocument } from './document'
import { readNumberTree } from './objects/trees'
import { name, type PdfInput } from './objects/values'

/** What a page is called: "A-12" has a prefix, a style of numbering and a number. */
export interface PageLabel {
  readonly prefix: string | undefined
  readonly style: string | undefined
  readonly number: number
}

/** What pages are called anyway. */
const isCounted = (label: PageLabel | undefined, index: number) =>
  !label || (!label.prefix && label.style === 'D' && label.number === index + 1)

/** Undefined for a document that only counts its pages, as many do in so many words, and for pages without a label. */
export function readPageLabels({ objects, pageCount }: EngineDocument): (PageLabel | undefined)[] | undefined {
  const root = objects.catalog.dictionary('PageLabels')
  if (!root) return undefined
  // A label counts on from the page that it stands for to the next one that has its own.
  const ranges = readNumberTree(root)
  let label: PageLabel | undefined
  const labels = Array.from({ length: pageCount }, (_, index) => {
    const range = ranges.get(index)
    if (range) label = { prefix: range.text('P'), style: range.name('S'), number: range.number('St') ?? 1 }
    else label = label && { ...label, number: label.number + 1 }
    return label
  })
  return labels.every(isCounted) ? undefined : labels
}

/** Pages without a label are counted. */
export function writePageLabels({ objects }: EngineDocument, labels: readonly (PageLabel | undefined)[]) {
  const ranges: PdfInput[] = []
  let previous: PageLabel | undefined
  for (const [index, label = { prefix: undefined, style: 'D', number: index + 1 }] of labels.entries()) {
    const { prefix, style, number } = label
    const countsOn = previous?.prefix === prefix && previous?.style === style && previous?.number === number - 1
    if (!countsOn) ranges.push(index, { P: prefix, S: style && name(style), St: number })
    previous = label
  }
  objects.catalog.set('PageLabels', { Nums: ranges })
}

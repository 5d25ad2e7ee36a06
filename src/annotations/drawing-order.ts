import type { AnnotationRecord } from './records'

/** Between the uppermost markup of a page and the next one: others fit in between later. */
export const Z_ORDER_STEP = 1024

type Ordered = Pick<AnnotationRecord, 'type' | 'zOrder' | 'created' | 'isFlattened'>

/** What is part of the page lies lowest, then the markups of the PDF file, then all others. */
export function drawClass({ isFlattened, type }: Ordered) {
  if (isFlattened) return 1
  return type === 'documentReference' ? 2 : 3
}

function compare(a: Ordered, b: Ordered): number {
  const byClass = drawClass(a) - drawClass(b)
  if (byClass !== 0) return byClass
  if (a.zOrder !== b.zOrder) return (a.zOrder ?? 0) - (b.zOrder ?? 0)
  return Date.parse(a.created) - Date.parse(b.created) || 0
}

/** In the order in which markups are drawn; items without a markup come first. */
export const compareAnnotations =
  <Item>(getAnnotation: (item: Item) => Ordered | null | undefined) =>
  (a: Item, b: Item): number => {
    const [first, second] = [getAnnotation(a), getAnnotation(b)]
    if (!first || !second) return first ? 1 : second ? -1 : 0
    return compare(first, second)
  }

/** The first is drawn first, so the last lies on top. */
export const sortAnnotations = <Annotation extends Ordered>(annotations: readonly Annotation[]): Annotation[] =>
  annotations.toSorted(compare)

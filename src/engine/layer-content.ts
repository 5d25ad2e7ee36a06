import { type ContentOperation, joinContent, readContent } from './content'
import { nameOf, type PdfDictionary } from './objects/values'
import type { EnginePage } from './page'

type Layers = ReadonlySet<PdfDictionary>

/** A page, or a form that is drawn on one. */
interface Drawing {
  readonly dictionary: PdfDictionary
  readonly resources: PdfDictionary | undefined
  content: Uint8Array
}

const entriesOf = (owner: PdfDictionary | undefined): PdfDictionary[] =>
  (owner?.keys() ?? []).map((key) => owner?.dictionary(key)).filter((entry) => entry !== undefined)

/** Pages with the forms that they show, each once. */
export function* drawingsOf(pages: readonly EnginePage[]): Generator<Drawing> {
  const seen = new Set<PdfDictionary>()
  const pending: Drawing[] = [...pages]
  for (let drawing = pending.pop(); drawing; drawing = pending.pop()) {
    for (const form of entriesOf(drawing.resources?.dictionary('XObject'))) {
      if (seen.has(form) || !form.isStream || form.name('Subtype') !== 'Form') continue
      seen.add(form)
      pending.push({
        dictionary: form,
        resources: form.dictionary('Resources'),
        get content() {
          return form.data()
        },
        set content(bytes) {
          form.setData(bytes)
        },
      })
    }
    yield drawing
  }
}

/** What names several layers belongs to these only if no other one shows it too. */
function isOnLayers(owner: PdfDictionary | undefined, layers: Layers): boolean {
  if (!owner || layers.has(owner)) return owner !== undefined
  if (owner.name('Type') !== 'OCMD' || owner.has('VE') || owner.name('P')?.endsWith('Off')) return false
  const single = owner.dictionary('OCGs')
  const members = single ? [single] : owner.dictionaries('OCGs')
  return members.length > 0 && members.every((member) => layers.has(member))
}

/** Follows a content stream and tells what lies on the layers. */
class LayerScope {
  private readonly properties: PdfDictionary | undefined
  private readonly pictures: PdfDictionary | undefined
  /** For each open mark, whether it begins content of the layers. */
  private readonly marks: boolean[] = []

  constructor(
    { resources }: Drawing,
    private readonly layers: Layers,
  ) {
    this.properties = resources?.dictionary('Properties')
    this.pictures = resources?.dictionary('XObject')
  }

  /** False where nothing can be on the layers, which spares reading the content. */
  get isConcerned(): boolean {
    return (
      entriesOf(this.properties).some((entry) => isOnLayers(entry, this.layers)) ||
      entriesOf(this.pictures).some((picture) => isOnLayers(picture.dictionary('OC'), this.layers))
    )
  }

  /** To be asked for every operation in turn. The marks around the layers' content belong to it. */
  includes({ operator, operands }: ContentOperation): boolean {
    const isInside = this.marks.includes(true)
    const [kind, key] = operands.map(nameOf)
    if (operator === 'BDC' || operator === 'BMC') {
      const isLayer = operator === 'BDC' && kind === 'OC'
      this.marks.push(isLayer && isOnLayers(this.properties?.dictionary(key ?? ''), this.layers))
      return this.marks.includes(true)
    }
    if (operator === 'EMC') this.marks.pop()
    if (isInside || operator !== 'Do') return isInside
    return isOnLayers(this.pictures?.dictionary(kind ?? '')?.dictionary('OC'), this.layers)
  }

  /**
   * Once nothing is drawn on them, the drawing needs neither their names nor their pictures. Pages often share their
   * resources, and the others still find there what lies on the layers: this one gets its own.
   */
  forget({ dictionary, resources }: Drawing) {
    const without = (owner: PdfDictionary | undefined, layerOf: (entry?: PdfDictionary) => PdfDictionary | undefined) =>
      owner &&
      Object.fromEntries(
        Object.entries(owner.fields()).filter(([key]) => !isOnLayers(layerOf(owner.dictionary(key)), this.layers)),
      )
    dictionary.set('Resources', {
      ...resources?.fields(),
      Properties: without(this.properties, (entry) => entry),
      XObject: without(this.pictures, (picture) => picture?.dictionary('OC')),
    })
  }
}

const PAINTING = new Set('S s f F f* B B* b b* Tj TJ \' " Do sh BI'.split(' '))
const PATH = new Set('m l c v y h re W W*'.split(' '))
const PATH_ENDS = new Set('S s f F f* B B* b b* n'.split(' '))
/** Later content may count on what these have set. */
const STATE = new Set(
  'w J j M d ri i gs cm cs CS sc SC scn SCN g G rg RG k K Tc Tw Tz TL Tf Tr Ts BT ET Td TD Tm T*'.split(' '),
)

/** Whether anything is drawn on one of the layers. */
export function hasLayerContent(pages: readonly EnginePage[], layers: Layers): boolean {
  for (const drawing of drawingsOf(pages)) {
    const scope = new LayerScope(drawing, layers)
    if (!scope.isConcerned) continue
    for (const operation of readContent(drawing.content)) {
      if (scope.includes(operation) && PAINTING.has(operation.operator)) return true
    }
  }
  return false
}

const ENCODER = new TextEncoder()

/** Collects what must remain of removed content: the settings and clips that outlast it. */
class Remains {
  /** One list for each graphics state opened inside; the first is the one outside. */
  private levels: Uint8Array[][] = [[]]
  private path: Uint8Array[] = []
  private clips = false

  constructor(private readonly bytes: Uint8Array) {}

  private keep(...parts: readonly Uint8Array[]) {
    this.levels.at(-1)?.push(...parts)
  }

  add({ operator, start, end }: ContentOperation) {
    const source = this.bytes.subarray(start, end)
    if (operator === 'q') this.levels.push([source])
    else if (operator === 'Q' && this.levels.length > 1) this.levels.pop()
    else if (operator === 'Q' || STATE.has(operator)) this.keep(source)
    else if (operator === "'" || operator === '"') this.keep(ENCODER.encode('T*'))
    else if (PATH.has(operator)) {
      this.path.push(source)
      this.clips ||= operator.startsWith('W')
    } else if (PATH_ENDS.has(operator)) {
      if (this.clips) this.keep(...this.path, ENCODER.encode('n'))
      this.path = []
      this.clips = false
    }
  }

  /** Hands out what there is, when the removed content ends. */
  take(): Uint8Array[] {
    const parts = this.levels.flat()
    this.levels = [[]]
    return parts
  }
}

/** Takes everything off the layers. What lies on none of them looks as before. */
export function removeLayerContent(pages: readonly EnginePage[], layers: Layers): void {
  const owners = pages.map(({ document, dictionary }) => document.inherited(dictionary, 'Resources'))
  for (const drawing of drawingsOf(pages)) {
    const scope = new LayerScope(drawing, layers)
    if (!scope.isConcerned) continue
    const { content } = drawing
    const remains = new Remains(content)
    const parts: Uint8Array[] = []
    let keptFrom = 0
    let isRemoving = false
    for (const operation of readContent(content)) {
      const isRemoved = scope.includes(operation)
      if (isRemoved && !isRemoving) parts.push(content.subarray(keptFrom, operation.start))
      if (!isRemoved && isRemoving) {
        parts.push(...remains.take())
        keptFrom = operation.start
      }
      if (isRemoved) remains.add(operation)
      isRemoving = isRemoved
    }
    parts.push(...(isRemoving ? remains.take() : [content.subarray(keptFrom)]))
    drawing.content = joinContent(parts)
    scope.forget(drawing)
  }
  for (const [index, { dictionary }] of pages.entries()) {
    // Where one page no longer takes them from above, none does: the same layers were named for all.
    if (owners[index] !== dictionary && dictionary.has('Resources')) owners[index]?.remove('Resources')
  }
}

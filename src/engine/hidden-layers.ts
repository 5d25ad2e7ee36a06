import { joinBytes } from '@/core/values/bytes'
import type { Pdfium } from './loader'
import { nameOf, PdfDictionary, type PdfValue } from './objects/values'
import { LAYER_ID } from './optional-content'
import { EnginePage } from './page'
import { entriesOf, resourcesIn } from './page-resources'
import type { OpenPage } from './pdfium-copy'

type Layers = ReadonlySet<PdfDictionary>

/** Members are layers and lists, which begin with "And", "Or" or "Not". */
function isRuleMet([operator, ...members]: readonly PdfValue[], hidden: Layers): boolean {
  const isMet = (member: PdfValue) =>
    Array.isArray(member) ? isRuleMet(member, hidden) : !(member instanceof PdfDictionary && hidden.has(member))
  const name = nameOf(operator)
  if (name === 'Not') return !members.some(isMet)
  return name === 'Or' ? members.some(isMet) : members.every(isMet)
}

/** What lies on several layers at once says which of them must be shown for it. */
function isHidden(layer: PdfDictionary, hidden: Layers): boolean {
  if (layer.name('Type') !== 'OCMD') return hidden.has(layer)
  const rule = layer.list('VE')
  if (rule) return !isRuleMet(rule, hidden)
  const single = layer.dictionary('OCGs')
  const members = single ? [single] : layer.dictionaries('OCGs')
  const isOff = (member: PdfDictionary) => hidden.has(member)
  if (!members.length) return false
  switch (layer.name('P')) {
    case 'AllOn':
      return members.some(isOff)
    case 'AnyOff':
      return !members.some(isOff)
    case 'AllOff':
      return !members.every(isOff)
    default:
      return members.every(isOff)
  }
}

const idOf = (layer: PdfDictionary) => layer.text(LAYER_ID) ?? `${layer.objectNumber}`

const explained = new WeakSet<PdfDictionary>()
const encoder = new TextEncoder()

/**
 * PDFium tells the marks around what is drawn, with the texts in them, but nothing of a form's own layer, nor which ones a
 * mark for several means. In its copy alone, the former becomes a mark, and the latter get an id.
 */
function explainLayers({ document: { objects } }: EnginePage, layers: Layers, forms: Layers) {
  for (const layer of layers) {
    if (explained.has(layer) || layer.name('Type') !== 'OCMD') continue
    explained.add(layer)
    objects.explainTo(layer, { [LAYER_ID]: idOf(layer) })
  }
  for (const form of forms) {
    const layer = form.dictionary('OC')
    if (explained.has(form) || !layer) continue
    explained.add(form)
    const id = Array.from(encoder.encode(idOf(layer)), (byte) => byte.toString(16).padStart(2, '0')).join('')
    const opening = encoder.encode(`/OC<</${LAYER_ID}<${id}>>>BDC\n`)
    objects.explainTo(form, {}, joinBytes([opening, form.data(), encoder.encode('\nEMC')]))
  }
}

const FORM = 5
const LONGEST_ID = 128

/** Changes the parsed page only: PDFium passes over what isn't active. */
function takeOut({ handle }: OpenPage, pdfium: Pdfium, hidden: ReadonlySet<string>, isRestHidden: boolean) {
  const ask = (name: string, ...args: number[]) => pdfium.lookUp(name)(...args)
  // Dense plans have a hundred thousand lines.
  const [typeOf, countMarks, markAt] = [
    pdfium.lookUp('FPDFPageObj_GetType'),
    pdfium.lookUp('FPDFPageObj_CountMarks'),
    pdfium.lookUp('FPDFPageObj_GetMark'),
  ]
  const key = encoder.encode(`${LAYER_ID}\0`)
  pdfium.withMemory(key.length + 4 + LONGEST_ID, (memory) => {
    const [size, text] = [memory + LONGEST_ID, memory + LONGEST_ID + 4]
    pdfium.bytes.set(key, text)
    const readId = (mark: number): string | undefined => {
      if (!ask('FPDFPageObjMark_GetParamStringValue', mark, text, memory, LONGEST_ID, size)) return undefined
      const length = Math.max(0, (pdfium.integers(size, 1)[0] ?? 0) - 2)
      return new TextDecoder('utf-16le').decode(pdfium.bytes.slice(memory, memory + length))
    }
    /** Thousands of lines share a mark. */
    const ids = new Map<number, string | undefined>()
    const idOfMark = (mark: number) => {
      if (!ids.has(mark)) ids.set(mark, readId(mark))
      return ids.get(mark)
    }
    const walk = (count: number, objectAt: (index: number) => number, isOnLayer: boolean, depth: number) => {
      for (let index = 0; index < count; index++) {
        const object = objectAt(index)
        let [isOut, isOn] = [false, isOnLayer]
        for (let place = countMarks(object) - 1; place >= 0; place--) {
          const id = idOfMark(markAt(object, place))
          isOn ||= id !== undefined
          isOut ||= id !== undefined && hidden.has(id)
        }
        const isForm = typeOf(object) === FORM
        if (isOut || (isRestHidden && !isOn && !isForm)) ask('FPDFPageObj_SetIsActive', object, 0)
        else if (isForm && depth < 20) {
          const inner = pdfium.lookUp('FPDFFormObj_GetObject')
          walk(ask('FPDFFormObj_CountObjects', object), (place) => inner(object, place), isOn, depth + 1)
        }
      }
    }
    const objects = pdfium.lookUp('FPDFPage_GetObject')
    walk(ask('FPDFPage_CountObjects', handle), (index) => objects(handle, index), false, 0)
  })
}

/**
 * The page as it is read while these layers are hidden. PDFium doesn't draw what lies on them, but finds its words and lines
 * all the same. The rest is what lies on no layer.
 */
export function withoutLayers(page: EnginePage, hidden: Layers, isRestHidden: boolean): EnginePage {
  const parts = [...resourcesIn(page.resources, new Set())]
  const forms = parts.flatMap((part) => entriesOf(part, 'XObject')).filter((form) => form.name('Subtype') === 'Form')
  const layers = new Set([
    ...parts.flatMap((part) => entriesOf(part, 'Properties')),
    ...forms.flatMap((form) => form.dictionary('OC') ?? []),
  ])
  const ids = new Set([...layers].filter((layer) => isHidden(layer, hidden)).map(idOf))
  if (!ids.size && !isRestHidden) return page
  explainLayers(page, layers, new Set(forms))
  return new EnginePage(page.document, page.dictionary, {
    key: `without ${[...ids].sort().join()} ${isRestHidden}`,
    prepare: (open, pdfium) => takeOut(open, pdfium, ids, isRestHidden),
  })
}

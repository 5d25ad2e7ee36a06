import { joinBytes } from '@/core/values/bytes'
import { readContent } from './content'
import { nameOf, type PdfDictionary, type PdfInput } from './objects/values'
import type { EngineLayerGroup } from './optional-content'
import type { EnginePage } from './page'

const encode = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0))

/** Whether something drawn by this form lies on a layer. */
function hasLayers(form: PdfDictionary, seen = new Set<PdfDictionary>()): boolean {
  seen.add(form)
  const resources = form.dictionary('Resources')
  const properties = resources?.dictionary('Properties')
  if (properties?.keys().some((key) => /^OC(G|MD)$/.test(properties.dictionary(key)?.name('Type') ?? ''))) return true
  const pictures = resources?.dictionary('XObject')
  return (pictures?.keys() ?? []).some((key) => {
    const picture = pictures?.dictionary(key)
    if (!picture || seen.has(picture)) return false
    return picture.has('OC') || (picture.name('Subtype') === 'Form' && hasLayers(picture, seen))
  })
}

/**
 * Puts what lies on no layer onto one, so that it can be hidden like any other. Only for a copy made to be drawn: the
 * content is rewritten.
 */
class BaseLayerWriter {
  private readonly done = new Set<PdfDictionary>()

  constructor(
    private readonly layerName: string,
    private readonly layer: PdfDictionary,
  ) {}

  wrap(content: Uint8Array, resources: PdfDictionary | undefined): Uint8Array<ArrayBuffer> {
    const parts: Uint8Array[] = []
    const opening = encode(`\n/OC /${this.layerName} BDC\n`)
    const closing = encode('\nEMC\n')
    const pictures = resources?.dictionary('XObject')
    /** Whether each open mark belongs to a layer. */
    const marks: boolean[] = []
    let isOpen = false
    const open = (wanted: boolean) => {
      if (wanted !== isOpen) parts.push(wanted ? opening : closing)
      isOpen = wanted
    }
    let from = 0
    const copyTo = (end: number) => {
      if (end > from) parts.push(content.subarray(from, end))
      from = end
    }
    for (const { operator, operands, start, end } of readContent(content)) {
      const isMark = operator === 'BDC' || operator === 'BMC'
      const ownsLayers = operator === 'Do' && this.prepare(pictures?.dictionary(nameOf(operands[0])))
      if (isMark || operator === 'EMC' || ownsLayers) {
        copyTo(start)
        open(false)
        copyTo(end)
        if (isMark) marks.push(operator === 'BDC' && nameOf(operands[0]) === 'OC')
        else if (operator === 'EMC') marks.pop()
      } else if (!marks.includes(true)) {
        copyTo(start)
        open(true)
      }
    }
    copyTo(content.length)
    open(false)
    return joinBytes(parts)
  }

  /** Wraps inside forms that have layers of their own; answers whether the form must stand outside the wrapping. */
  private prepare(picture: PdfDictionary | undefined): boolean {
    if (!picture) return false
    const hasOwn = picture.has('OC')
    if (!picture.isStream || picture.name('Subtype') !== 'Form' || !hasLayers(picture)) return hasOwn
    if (!hasOwn && !this.done.has(picture)) {
      this.done.add(picture)
      picture.setData(this.wrap(picture.data(), picture.dictionary('Resources')))
      this.addLayerTo(picture)
    }
    return true
  }

  private addLayerTo(form: PdfDictionary) {
    const resources = form.dictionary('Resources')
    const properties = resources?.dictionary('Properties')?.fields() ?? {}
    const fields: PdfInput = { ...properties, [this.layerName]: this.layer }
    form.set('Resources', { ...resources?.fields(), Properties: fields })
  }
}

/** Answers the layer that now holds everything that lay on none. */
export function separateBaseLayer(page: EnginePage): EngineLayerGroup {
  const group = page.document.layers.add('')
  const layer = group.dictionary
  const key = page.addResource('Properties', layer, 'QlBase')
  const writer = new BaseLayerWriter(key, layer)
  page.content = writer.wrap(page.content, page.resources)
  for (const annotation of page.annotations) if (!annotation.has('OC')) annotation.set('OC', layer)
  return group
}

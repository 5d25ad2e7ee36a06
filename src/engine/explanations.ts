import type { EngineDocument } from './document'
import { explainFont } from './misread-fonts'
import type { PdfDictionary } from './objects/values'
import type { EnginePage } from './page'
import { entriesOf, resourcesIn } from './page-resources'
import { mixingFunctionsIn, refineFunction } from './sampled-functions'

const explained = new WeakMap<EngineDocument, WeakSet<PdfDictionary>>()

/** Tells PDFium, in its copy alone, what it would draw otherwise than other programs do. */
export function explainResources({ document: { objects }, document, resources }: EnginePage) {
  const seen = explained.get(document) ?? new WeakSet()
  explained.set(document, seen)
  for (const part of resourcesIn(resources, seen)) {
    for (const font of entriesOf(part, 'Font')) explainFont(objects, font)
    for (const mixing of mixingFunctionsIn(part)) {
      const refined = seen.has(mixing) ? undefined : refineFunction(mixing)
      seen.add(mixing)
      if (refined) objects.explainTo(mixing, refined.fields, refined.data)
    }
  }
}

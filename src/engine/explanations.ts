import type { EngineDocument } from './document'
import { explainFilledTexts } from './filled-texts'
import { explainFont } from './misread-fonts'
import type { PdfDictionary } from './objects/values'
import type { EnginePage } from './page'
import { entriesOf, resourcesIn } from './page-resources'
import { mixingFunctionsIn, refineFunction } from './sampled-functions'

const explained = new WeakMap<EngineDocument, WeakSet<PdfDictionary>>()

/** Tells PDFium, in its copy alone, what it would draw otherwise than other programs do. */
export function explainPage(page: EnginePage) {
  const { document, dictionary, resources } = page
  const { objects } = document
  const seen = explained.get(document) ?? new WeakSet()
  explained.set(document, seen)
  if (!seen.has(dictionary)) explainFilledTexts(page, seen)
  seen.add(dictionary)
  for (const part of resourcesIn(resources, seen)) {
    for (const font of entriesOf(part, 'Font')) explainFont(objects, font)
    for (const mixing of mixingFunctionsIn(part)) {
      const refined = seen.has(mixing) ? undefined : refineFunction(mixing)
      seen.add(mixing)
      if (refined) objects.explainTo(mixing, refined.fields, refined.data)
    }
  }
}

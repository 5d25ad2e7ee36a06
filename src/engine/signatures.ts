import type { EngineDocument } from './document'
import { forgetFields, listOf } from './lost-pages'
import { readNumberTree } from './objects/trees'
import { PdfDictionary, type PdfValue } from './objects/values'
import { normalAppearance } from './page'

interface SignatureField {
  readonly field: PdfDictionary
  /** Nobody has signed the others yet. */
  readonly signature: PdfDictionary | undefined
}

interface SignedField extends SignatureField {
  readonly signature: PdfDictionary
}

const SIGNATURE = 'Sig'

function signatureFields({ objects }: EngineDocument): SignatureField[] {
  const found: SignatureField[] = []
  const seen = new Set<PdfDictionary>()
  const visit = (fields: readonly PdfDictionary[], above: string | undefined) => {
    for (const field of fields) {
      if (seen.has(field)) continue
      seen.add(field)
      const type = field.name('FT') ?? above
      if (type === SIGNATURE) found.push({ field, signature: field.dictionary('V') })
      visit(field.dictionaries('Kids'), type)
    }
  }
  visit(objects.catalog.dictionary('AcroForm')?.dictionaries('Fields') ?? [], undefined)
  return found
}

const signedFields = (document: EngineDocument): SignedField[] =>
  signatureFields(document).flatMap(({ field, signature }) => (signature ? [{ field, signature }] : []))

export const isSigned = (document: EngineDocument): boolean => signedFields(document).length > 0

const [OPENING, CLOSING] = ['<', '>'].map((bracket) => bracket.charCodeAt(0))

/** A signature leaves out itself, and nothing else: in a file that was written anew, it no longer lies in that gap. */
function isInPlace({ signature }: SignedField, file: Uint8Array): boolean {
  const [start, gap = 0, rest = 0, length = 0] = signature.numbers('ByteRange') ?? []
  return start === 0 && file[gap] === OPENING && file[rest - 1] === CLOSING && rest + length <= file.length
}

/** Whoever certifies a document says what others may do with it: 1 nothing, 2 fill it in and sign, 3 also comment. */
const MAY_COMMENT = 3

function takesMarkups({ field, signature }: SignedField): boolean {
  const rules = signature.dictionaries('Reference').filter((rule) => rule.name('TransformMethod') === 'DocMDP')
  const levels = rules.map((rule) => rule.dictionary('TransformParams')?.number('P') ?? 2)
  return [...levels, field.dictionary('Lock')?.number('P') ?? MAY_COMMENT].every((level) => level >= MAY_COMMENT)
}

/**
 * What becomes of a file's signatures. `ended`: they don't fit it any more. `strict`: they hold for it as it is.
 * `lasting`: they also go on being valid for what was signed when markups are written behind it.
 */
export type SignatureState = 'none' | 'ended' | 'strict' | 'lasting'

export function readSignatures(document: EngineDocument, file: Uint8Array): SignatureState {
  const fields = signedFields(document)
  if (!fields.length) return 'none'
  if (!fields.every((signed) => isInPlace(signed, file))) return 'ended'
  return fields.every(takesMarkups) ? 'lasting' : 'strict'
}

function fullName(field: PdfDictionary | undefined, depth = 0): string[] {
  return field && depth < 50 ? [...fullName(field.dictionary('Parent'), depth + 1), field.text('T') ?? []].flat() : []
}

/** Tells which fields signatures have locked: these don't hold for a file in which one of them has changed. */
export function findLocks(document: EngineDocument): (field: PdfDictionary) => boolean {
  const locks = signedFields(document).flatMap(({ field, signature }) => [
    field.dictionary('Lock') ?? [],
    ...signature
      .dictionaries('Reference')
      .filter((rule) => rule.name('TransformMethod') === 'FieldMDP')
      .map((rule) => rule.dictionary('TransformParams') ?? []),
  ])
  return (field) => {
    const name = `${fullName(field).join('.')}.`
    return locks.flat().some((lock) => {
      // A name stands for all fields below it, too.
      const isNamed = lock.list('Fields')?.some((named) => name.startsWith(`${named}.`)) === true
      return { All: true, Include: isNamed, Exclude: !isNamed }[lock.name('Action') ?? ''] === true
    })
  }
}

const APPEND_ONLY = 2

/** Widgets included, which often are the field itself */
function withKids(field: PdfDictionary, found = new Set<PdfDictionary>()): Set<PdfDictionary> {
  if (found.has(field)) return found
  found.add(field)
  for (const kid of field.dictionaries('Kids')) withKids(kid, found)
  return found
}

/** What tells screen readers of a signature's field tells them of its look from now on. */
function handOverTags({ objects: { catalog } }: EngineDocument, widgets: Iterable<PdfDictionary>) {
  const tree = catalog.dictionary('StructTreeRoot')?.dictionary('ParentTree')
  const tags = tree && readNumberTree(tree)
  for (const widget of tags ? widgets : []) {
    const number = widget.number('StructParent')
    const tag = tags?.get(number ?? -1)
    const look = normalAppearance(widget)
    const isField = (part: PdfValue): part is PdfDictionary =>
      part instanceof PdfDictionary && part.dictionary('Obj') === widget
    const parts = listOf(tag?.get('K'))
    if (look) {
      for (const part of parts.filter(isField)) part.set('Obj', look)
      look.set('StructParent', number)
    } else
      tag?.set(
        'K',
        parts.filter((part) => !isField(part)),
      )
  }
}

/**
 * For a file that is written anew: others would call it forged. What the signature looked like becomes part of its page,
 * for some viewers draw a field without its signature as one that waits for somebody to sign.
 */
export function endSignatures(document: EngineDocument): boolean {
  const { catalog } = document.objects
  for (const key of ['Perms', 'DSS']) catalog.remove(key)
  const fields = signedFields(document)
  if (fields.length) {
    const gone = new Set(fields.flatMap(({ field }) => [...withKids(field)]))
    handOverTags(document, gone)
    for (const page of document.pages) {
      const widgets = page.annotations.filter((annotation) => gone.has(annotation))
      if (widgets.length) page.flatten(widgets)
    }
    forgetFields(document, gone)
  }
  const form = catalog.dictionary('AcroForm')
  const flags = form?.number('SigFlags') ?? 0
  if (flags) form?.set('SigFlags', signatureFields(document).length ? flags & ~APPEND_ONLY : 0)
  return fields.length > 0
}

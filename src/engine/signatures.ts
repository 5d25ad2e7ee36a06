import type { EngineDocument } from './document'
import type { PdfDictionary } from './objects/values'

interface SignedField {
  readonly field: PdfDictionary
  readonly signature: PdfDictionary
}

const SIGNATURE = 'Sig'

function signedFields({ objects }: EngineDocument): SignedField[] {
  const found: SignedField[] = []
  const seen = new Set<PdfDictionary>()
  const visit = (fields: readonly PdfDictionary[], above: string | undefined) => {
    for (const field of fields) {
      if (seen.has(field)) continue
      seen.add(field)
      const type = field.name('FT') ?? above
      const signature = type === SIGNATURE ? field.dictionary('V') : undefined
      if (signature) found.push({ field, signature })
      visit(field.dictionaries('Kids'), type)
    }
  }
  visit(objects.catalog.dictionary('AcroForm')?.dictionaries('Fields') ?? [], undefined)
  return found
}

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

const APPEND_ONLY = 2

/** For a file that is written anew: others would call it forged. What the signature looked like stays on its page. */
export function endSignatures(document: EngineDocument): boolean {
  const fields = signedFields(document)
  for (const { field } of fields) field.remove('V')
  const { catalog } = document.objects
  for (const key of ['Perms', 'DSS']) catalog.remove(key)
  const form = catalog.dictionary('AcroForm')
  const flags = form?.number('SigFlags') ?? 0
  if (flags & APPEND_ONLY) form?.set('SigFlags', flags & ~APPEND_ONLY)
  return fields.length > 0
}

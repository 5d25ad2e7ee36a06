import { groupedBy } from '@/core/values/lists'
import { namesIn } from './content'
import type { EngineDocument } from './document'
import type { PdfDictionary, PdfFields } from './objects/values'
import { entriesOf, hasFontFile } from './page-resources'

// Many programs write one list of resources and let every page name it. Whoever takes a page out of such a file would
// hand on the pictures of all others.
//
// A drawing is here whatever draws with resources: a page, a form, the look of an annotation, a tile of a pattern, or a
// font whose letters are drawn.

/** What can hold a picture or a text. All else is small and tells nothing. */
const TELLING_KINDS = ['XObject', 'Font', 'Pattern', 'ExtGState', 'Properties'] as const

/**
 * Bytes of drawings that are read for fonts, which tell nothing, and for pictures that may well be on all pages, such as a
 * logo: plans have hundreds of megabytes.
 */
const MOST_READ_ON_SUSPICION = 5_000_000

/**
 * By each drawing that has resources in common with another one: whether it must be read, however long it is, for they
 * have a list of pictures in common.
 */
export type Sharers = ReadonlyMap<PdfDictionary, boolean>

const isDrawing = (entry: PdfDictionary) =>
  entry.isStream ? entry.name('Subtype') !== 'Image' : entry.has('CharProcs')

/** The drawings that a list of resources offers, each with the name by which it is called. */
function drawingsIn(resources: PdfDictionary): [string, PdfDictionary][] {
  return TELLING_KINDS.flatMap((kind) => {
    const entries = resources.dictionary(kind)
    return (entries?.keys() ?? []).flatMap((key): [string, PdfDictionary][] => {
      const entry = entries?.dictionary(key)
      const drawing = kind === 'ExtGState' ? entry?.dictionary('SMask')?.dictionary('G') : entry
      return drawing && isDrawing(drawing) ? [[key, drawing]] : []
    })
  })
}

const dictionariesIn = (dictionary: PdfDictionary | undefined): PdfDictionary[] =>
  (dictionary?.keys() ?? []).flatMap((key) => dictionary?.dictionary(key) ?? [])

/** An annotation in all its states, pressed ones too. */
const looksOf = (annotation: PdfDictionary): PdfDictionary[] =>
  dictionariesIn(annotation.dictionary('AP')).flatMap((look) => (look.isStream ? [look] : dictionariesIn(look)))

function streamsOf(drawing: PdfDictionary): PdfDictionary[] {
  if (drawing.isStream) return [drawing]
  const letters = drawing.dictionary('CharProcs')
  if (letters) return dictionariesIn(letters)
  const single = drawing.dictionary('Contents')
  return single ? [single] : drawing.dictionaries('Contents')
}

/** Drawings may have the whole list in common, or parts of it. */
function listsIn(resources: PdfDictionary, drawings: readonly unknown[]): [PdfDictionary | undefined, boolean][] {
  const pictures = resources.dictionary('XObject')
  return [
    [resources, drawings.length > 0 || Boolean(pictures?.keys().length)],
    [pictures, true],
    [resources.dictionary('Pattern'), true],
    [resources.dictionary('Font'), false],
  ]
}

export function findSharers({ pages }: EngineDocument): Sharers {
  const owners = new Map<PdfDictionary, PdfDictionary>()
  const sharers = new Map<PdfDictionary, boolean>()
  const seen = new Set<PdfDictionary>()
  const waiting = pages.flatMap((page) => [page.dictionary, ...page.annotations.flatMap(looksOf)])
  const ofPages = new Map(pages.map((page) => [page.dictionary, page.resources]))
  const known = new Map<PdfDictionary, ReturnType<typeof listsIn>>()
  const note = (drawing: PdfDictionary, list: PdfDictionary, hasPictures: boolean) => {
    const owner = owners.get(list)
    if (!owner) owners.set(list, drawing)
    else for (const each of [owner, drawing]) sharers.set(each, hasPictures || (sharers.get(each) ?? false))
  }
  for (let drawing = waiting.pop(); drawing; drawing = waiting.pop()) {
    const resources = ofPages.get(drawing) ?? drawing.dictionary('Resources')
    if (!resources || seen.has(drawing)) continue
    seen.add(drawing)
    let lists = known.get(resources)
    if (!lists) {
      const inner = drawingsIn(resources).map(([, entry]) => entry)
      for (const entry of inner) waiting.push(entry)
      lists = listsIn(resources, inner)
      known.set(resources, lists)
      // Whoever adds something to a page, such as its number, gives it a copy of the common list.
      for (const picture of new Set(entriesOf(resources, 'XObject'))) note(drawing, picture, false)
    }
    for (const [list, hasPictures] of lists) if (list) note(drawing, list, hasPictures)
  }
  return sharers
}

function pick(entries: PdfDictionary | undefined, names: ReadonlySet<string>): PdfFields | undefined {
  const picked = [...names].flatMap((key) => {
    const entry = entries?.dictionary(key)
    return entry ? [[key, entry] as const] : []
  })
  return picked.length ? Object.fromEntries(picked) : undefined
}

/** Many programs write empty streams, which take up to a dozen bytes when they are packed. */
const MOST_FOR_NOTHING = 16

/** What a stream calls by name. Undefined where it can't be read. */
function readNames(stream: PdfDictionary): Set<string> | undefined {
  const content = stream.data()
  return content.length || stream.encodedData().length <= MOST_FOR_NOTHING ? namesIn(content) : undefined
}

/** Pages have much in common: each piece of work is done once. */
function onceForEach<T>(work: (dictionary: PdfDictionary) => T) {
  const done = new Map<PdfDictionary, T>()
  return (dictionary: PdfDictionary): T => {
    const result = done.has(dictionary) ? (done.get(dictionary) as T) : work(dictionary)
    done.set(dictionary, result)
    return result
  }
}

const isListed = (key: string, resources: PdfDictionary | undefined) =>
  TELLING_KINDS.some((kind) => resources?.dictionary(kind)?.has(key))

/** Fields are written with fonts of the form's own list, which may be that of the pages, too. */
function narrowFieldFonts({ objects, pages }: EngineDocument) {
  const form = objects.catalog.dictionary('AcroForm')
  if (!form) return
  const owners = new Set([form])
  for (const annotation of pages.flatMap((page) => page.annotations)) {
    let field: PdfDictionary | undefined = annotation
    for (; field && !owners.has(field); field = field.dictionary('Parent')) owners.add(field)
  }
  const styles = [...owners].map((owner) => owner.text('DA') ?? '').join(' ')
  const used = namesIn(new TextEncoder().encode(styles))
  const narrowed = new Map<PdfDictionary, PdfDictionary>()
  for (const owner of owners) {
    const resources = owner.dictionary('DR')
    if (!resources) continue
    const fonts = resources.dictionary('Font')
    const kept = fonts?.keys().filter((key) => used.has(key) || !hasFontFile(fonts.dictionary(key) ?? fonts))
    const own =
      narrowed.get(resources) ??
      objects.add({ Font: pick(fonts, new Set(kept)), Encoding: resources.dictionary('Encoding') })
    narrowed.set(resources, own)
    owner.set('DR', own)
  }
}

/** Gives each of these drawings resources for itself: only what it shows. */
export function giveOwnResources(document: EngineDocument, sharers: Sharers) {
  document.pageTree.settleResources()
  const namesOf = onceForEach(readNames)
  const innerOf = onceForEach((resources) => groupedBy(drawingsIn(resources), ([key]) => key))
  const readOnSuspicion = new Set<PdfDictionary>()
  let bytesOnSuspicion = 0
  /** What many pages show, such as a logo, is read once, and so counts once. */
  const isTooMuch = (stream: PdfDictionary) => {
    if (!readOnSuspicion.has(stream)) bytesOnSuspicion += stream.encodedData().length
    readOnSuspicion.add(stream)
    return bytesOnSuspicion > MOST_READ_ON_SUSPICION
  }
  /**
   * What a drawing needs of its resources. The forms in it may need some of them, too: viewers go on searching there for
   * what their own list lacks. Undefined where the drawing can't be read: then all may be in use.
   */
  const findUsedNames = (drawing: PdfDictionary, resources: PdfDictionary, looks: readonly PdfDictionary[]) => {
    const isSuspected = !sharers.get(drawing)
    const used = new Set<string>()
    // Grows while it is gone through.
    const parts = new Set([drawing, ...looks])
    for (const part of parts) {
      const own = part === drawing ? undefined : part.dictionary('Resources')
      for (const stream of streamsOf(part)) {
        if (isSuspected && isTooMuch(stream)) return undefined
        const names = namesOf(stream)
        if (!names && !own) return undefined
        for (const key of names ?? []) {
          const list = own && isListed(key, own) ? own : resources
          if (list === resources) used.add(key)
          for (const [, inner] of innerOf(list).get(key) ?? []) parts.add(inner)
        }
      }
    }
    return used
  }
  const sort = (drawing: PdfDictionary, looks: readonly PdfDictionary[]) => {
    const resources = drawing.dictionary('Resources')
    if (!resources) return
    const used = findUsedNames(drawing, resources, looks)
    if (!used) return
    const kinds = TELLING_KINDS.map((kind) => [kind, pick(resources.dictionary(kind), used)])
    drawing.set('Resources', { ...resources.fields(), ...Object.fromEntries(kinds) })
  }
  const seen = new Set<PdfDictionary>()
  const waiting: PdfDictionary[] = []
  const enter = (drawing: PdfDictionary, looks: readonly PdfDictionary[] = []) => {
    if (seen.has(drawing)) return
    seen.add(drawing)
    if (sharers.has(drawing)) sort(drawing, looks)
    const resources = drawing.dictionary('Resources')
    if (resources) for (const [, inner] of drawingsIn(resources)) waiting.push(inner)
  }
  for (const page of document.pages) {
    const looks = page.annotations.flatMap(looksOf)
    enter(page.dictionary, looks)
    waiting.push(...looks)
  }
  for (let drawing = waiting.pop(); drawing; drawing = waiting.pop()) enter(drawing)
  narrowFieldFonts(document)
}

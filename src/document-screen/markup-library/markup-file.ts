import { isTextMarkupType } from '@/annotations/kinds'
import { type AnnotationRecord, mapAnnotationTree, type ResourceReference } from '@/annotations/records'
import { ANNOTATION_TYPES } from '@/annotations/vocabulary'
import { BadInputError } from '@/core/errors'
import { saveFile } from '@/core/files/device-files'
import { findFileType } from '@/core/files/file-types'
import { unzipFile, zipFiles } from '@/core/files/zip-files'
import { getState } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { type Check, hasFields, isListOf, isText } from '@/core/values/checks'
import { newId, newUpperUuid } from '@/core/values/ids'
import { uniqueValues } from '@/core/values/lists'
import { isPlainObject } from '@/core/values/records'
import { joinList } from '@/core/values/text'
import { findAnnotationFile } from '@/documents/annotations/resources'
import { newLibraryMarkup, saveMarkups } from '@/sync/markup-library/library-changes'
import { keepLibraryFile } from '@/sync/markup-library/markup-files'
import {
  getMarkup,
  getMarkups,
  type LibraryMarkup,
  MOST_IN_NAME,
  MOST_IN_TAG,
  normalizeTag,
} from '@/sync/markup-library/saved-markups'
import { type ApiMarkup, markupsFromApi, markupToApi } from '@/sync/markup-library/server-markups'
import { filesOf } from '@/sync/server-annotations/outgoing-commands'
import { messageError, messageInfo, messageWarning } from '@/ui/toasts/toasts-slice'

export const LIBRARY_FILE_EXTENSION = '.quillorymarkups'
const VERSION = 1
const LIMITS = { entries: 20_000, bytes: 2 ** 30 }
const TOAST = { timeout: 12_000 }

/** Keys become parts of addresses. */
const KEY = /^[A-Za-z0-9-]{1,100}$/

// ---- writing ----

const asText = (name: string, value: object) => ({
  name,
  content: new Blob([JSON.stringify(value, null, 2)], { type: 'application/json' }),
})

const toFileRecord = (markup: LibraryMarkup) => {
  const { markupLibraryId: _library, resources: _resources, ...record } = markupToApi(markup)
  return record
}

/** The files that markups show, and the names of those of which one can't be had */
async function collectFiles(markups: readonly LibraryMarkup[]) {
  const files = new Map<string, Blob>()
  const incomplete = new Set<string>()
  for (const { name, annotations } of markups) {
    for (const { key, uri } of annotations.flatMap(filesOf)) {
      const file = files.get(key) ?? (await findAnnotationFile(key, uri).catch(() => null))
      if (file) files.set(key, file)
      else incomplete.add(name)
    }
  }
  return { files, incomplete }
}

const today = () => {
  const now = new Date()
  return [now.getFullYear(), now.getMonth() + 1, now.getDate()].map((part) => String(part).padStart(2, '0')).join('-')
}

/** Saves markups as a file that others can take into their libraries. */
export async function exportMarkups(ids: readonly string[]): Promise<void> {
  const state = getState()
  const markups = ids.flatMap((id) => getMarkup(id)(state) ?? [])
  const { firstName, lastName } = getCurrentUser(state)
  const metadata = {
    version: VERSION,
    client: 'Quillory PDF',
    author: [firstName, lastName].filter(Boolean).join(' '),
    isotimestamp: Math.floor(Date.now() / 1000),
  }
  const { files, incomplete } = await collectFiles(markups)
  const archive = await zipFiles([
    asText('markups.json', { markups: markups.map(toFileRecord), version: VERSION }),
    asText('metadata.json', metadata),
    ...[...files].map(([key, content]) => ({ name: `Resources/${key}`, content })),
  ])
  await saveFile(new File([archive], `${today()} Markups${LIBRARY_FILE_EXTENSION}`))
  if (incomplete.size === 0) return
  const names = [...incomplete].map((name) => `"${name}"`)
  messageWarning(`Pictures of ${joinList(names)} could not be found and are missing in the file.`)
}

// ---- reading ----

/** Links and marked text belong to the document that they were made in. */
function isMarkupAnnotationType(type: unknown): boolean {
  const known = typeof type === 'string' ? ANNOTATION_TYPES.pdf.fromApi(type) : undefined
  return known !== undefined && !isTextMarkupType(known) && known !== 'hyperlink'
}

function findFaults(markups: readonly ApiMarkup[]) {
  const unnamed = markups.filter(({ name }) => !name)
  const unsupported = markups.filter(
    ({ name, annotations }) => name && !annotations.every(({ type }) => isMarkupAnnotationType(type)),
  )
  const types = uniqueValues(unsupported.flatMap(({ annotations }) => annotations.map(({ type }) => String(type))))
  const unknown = types.filter((type) => !isMarkupAnnotationType(type)).join(', ')
  return {
    faulty: new Set([...unnamed, ...unsupported]),
    messages: [
      ...(unnamed.length > 0 ? [`Import failed: ${unnamed.length} markup(s) are missing a name.`] : []),
      ...(unsupported.length > 0
        ? [`Import failed: ${unsupported.length} markup(s) contain unsupported annotations (${unknown}).`]
        : []),
    ],
  }
}

const isMarkup: Check = hasFields({ annotations: isListOf(hasFields({ type: isText })) })

async function readMarkups(archive: ReadonlyMap<string, Blob>): Promise<readonly ApiMarkup[]> {
  const text = await archive.get('markups.json')?.text()
  let content: unknown
  try {
    content = JSON.parse(text ?? '')
  } catch {
    content = undefined
  }
  const { version, markups } = isPlainObject(content) ? content : {}
  if (typeof version === 'number' && version !== VERSION)
    throw new BadInputError('BAD_INPUT_UNSUPPORTED_VERSION', 'Unsupported version').withData({ version })
  if (version !== VERSION || !Array.isArray(markups))
    throw new BadInputError('BAD_INPUT_MALFORMED_ZIP', 'Malformed zip')
  return markups.filter(isMarkup)
}

type FindFile = (key: string) => Promise<ResourceReference | null>

/** Keeps each file of the archive once, under a key of its own: a stranger's key may name something else here. */
function createFileFinder(archive: ReadonlyMap<string, Blob>): FindFile {
  const found = new Map<string, ReturnType<FindFile>>()
  async function find(key: string) {
    const packed = archive.get(`Resources/${key}`)
    const file = packed ?? (await findAnnotationFile(key).catch(() => null))
    if (!file) return null
    const type = await findFileType(new File([file], key))
    return keepLibraryFile(newId(), new Blob([file], { type }))
  }
  return async (key) => {
    if (!KEY.test(key)) return null
    const reference = found.get(key) ?? find(key)
    found.set(key, reference)
    return reference
  }
}

/** What can't be found is left out; the rest of the markup is worth having. */
async function withFoundFiles(annotation: AnnotationRecord, findFile: FindFile): Promise<AnnotationRecord> {
  const files = new Map<string, ResourceReference>()
  for (const { key } of filesOf(annotation)) {
    const reference = await findFile(key)
    if (reference) files.set(key, reference)
  }
  return mapAnnotationTree(annotation, (part) => ({
    ...part,
    ...(part.resourceReferences && {
      resourceReferences: part.resourceReferences.flatMap(({ key }) => files.get(key) ?? []),
    }),
  }))
}

/** Takes the markups of a file into the library; returns those that weren't there yet. */
export async function importMarkupLibraryFile(file: Blob): Promise<readonly LibraryMarkup[]> {
  const archive = await unzipFile(file, LIMITS)
  const markups = await readMarkups(archive)
  if (markups.length === 0) {
    messageError('Markup import file is empty', TOAST)
    return []
  }
  const { faulty, messages } = findFaults(markups)
  for (const message of messages) messageError(message, TOAST)
  const valid = markups.filter((markup) => !faulty.has(markup))
  if (valid.length === 0) return []
  const known = new Set(Object.values(getMarkups(getState())).map(({ eTag }) => eTag))
  const fresh = valid.filter(({ eTag }) => !eTag || !known.has(eTag))
  if (fresh.length === 0) {
    messageInfo('No new markups to import.')
    return []
  }
  const findFile = createFileFinder(archive)
  const imported: LibraryMarkup[] = []
  for (const { name, tags, eTag, annotations } of await markupsFromApi(fresh, {})) {
    imported.push(
      newLibraryMarkup({
        name: String(name).slice(0, MOST_IN_NAME),
        tags: uniqueValues([tags].flat().filter(isText).map(normalizeTag)).filter(
          (tag) => tag && tag.length <= MOST_IN_TAG,
        ),
        eTag: isText(eTag) ? eTag : newUpperUuid(),
        annotations: await Promise.all(annotations.map((annotation) => withFoundFiles(annotation, findFile))),
      }),
    )
  }
  if (imported.length > 0) saveMarkups(imported)
  return imported
}

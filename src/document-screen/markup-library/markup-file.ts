import { isTextMarkupType } from '@/annotations/kinds'
import { ANNOTATION_TYPES } from '@/annotations/vocabulary'
import { BadInputError } from '@/core/errors'
import { downloadBlob } from '@/core/files/downloads'
import { findFileType } from '@/core/files/file-types'
import { unzipFile, zipFiles } from '@/core/files/zip-files'
import { getState } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { type Check, hasFields, isListOf, isText } from '@/core/values/checks'
import { uniqueValues } from '@/core/values/lists'
import {
  getAnnotationResourceBlob,
  getResourceDownloadUri,
  saveAnnotationResource,
} from '@/documents/annotations/resources'
import {
  type ApiMarkup,
  getMarkup,
  getMarkups,
  type LibraryMarkup,
  markupFromApi,
  markupToApi,
  newLibraryMarkup,
  saveMarkups,
} from '@/sync/markup-library'
import { messageError, messageInfo, messageWarning } from '@/ui/toasts/toasts-slice'

const VERSION = 1
const LIMITS = { entries: 20_000, bytes: 2 ** 30 }
const TOAST = { timeout: 12_000 }

/** Whose pictures they are: those of nobody are cleared away some day. */
const LIBRARY = { documentId: 'markup-library' }

/** Keys become parts of addresses. */
const KEY = /^[A-Za-z0-9-]{1,100}$/

const resourcesOf = (markups: readonly ApiMarkup[]): string[] => {
  const keys = markups.flatMap(({ annotations }) =>
    annotations.flatMap(({ resourceReferences }) =>
      ((resourceReferences ?? []) as readonly (string | { key?: string } | null)[]).map((reference) =>
        typeof reference === 'string' ? reference : reference?.key,
      ),
    ),
  )
  return uniqueValues(keys.filter((key) => key !== undefined && KEY.test(key))) as string[]
}

// ---- writing ----

async function readPicture(key: string): Promise<Blob | null> {
  const local = await getAnnotationResourceBlob(key)
  if (local) return local
  const { uri } = await getResourceDownloadUri(key)
  const response = uri ? await fetch(uri) : undefined
  return response?.ok ? response.blob() : null
}

const asText = (name: string, value: object) => ({
  name,
  content: new Blob([JSON.stringify(value, null, 2)], { type: 'application/json' }),
})

/** Saves markups as a file that others can take into their libraries. */
export async function exportMarkups(ids: readonly string[]): Promise<void> {
  const state = getState()
  const markups = ids.flatMap((id) => {
    const markup = getMarkup(id)(state)
    if (!markup) return []
    const { markupLibraryId: _library, ...record } = markupToApi(markup)
    return [record as ApiMarkup]
  })
  const { firstName, lastName } = getCurrentUser(state)
  const metadata = {
    version: VERSION,
    client: 'Quillory PDF',
    author: [firstName, lastName].filter(Boolean).join(' '),
    isotimestamp: Math.floor(Date.now() / 1000),
  }
  const pictures: { name: string; content: Blob }[] = []
  let missing = 0
  for (const key of resourcesOf(markups)) {
    const content = await readPicture(key).catch(() => null)
    if (content) pictures.push({ name: `Resources/${key}`, content })
    else missing++
  }
  const texts = [asText('markups.json', { markups, version: VERSION }), asText('metadata.json', metadata)]
  const day = new Date()
  const date = [day.getFullYear(), day.getMonth() + 1, day.getDate()]
    .map((part) => String(part).padStart(2, '0'))
    .join('-')
  downloadBlob(await zipFiles([...texts, ...pictures]), `${date} Markups.quillorymarkups`)
  if (missing > 0)
    messageWarning(
      `${missing} ${missing === 1 ? 'picture' : 'pictures'} could not be found and are missing in the file.`,
    )
}

// ---- reading ----

/** Links and marked text belong to the document that they were made in. */
export function isMarkupAnnotationType(type: unknown): boolean {
  const known = typeof type === 'string' ? ANNOTATION_TYPES.pdf.fromApi(type) : undefined
  return known !== undefined && !isTextMarkupType(known) && known !== 'hyperlink'
}

interface MarkupFailure {
  readonly reason: 'missing_name' | 'invalid_annotation'
  readonly markup: ApiMarkup
}

export function validateImportedMarkups(markups: readonly ApiMarkup[]) {
  const [valid, failures]: [ApiMarkup[], MarkupFailure[]] = [[], []]
  for (const markup of markups) {
    if (!markup.name) failures.push({ reason: 'missing_name', markup })
    else if (!markup.annotations.every(({ type }) => isMarkupAnnotationType(type)))
      failures.push({ reason: 'invalid_annotation', markup })
    else valid.push(markup)
  }
  return { valid, failures }
}

export function summariseMarkupImportErrors(failures: readonly MarkupFailure[]): string[] {
  const unnamed = failures.filter(({ reason }) => reason === 'missing_name')
  const invalid = failures.filter(({ reason }) => reason === 'invalid_annotation')
  const types = uniqueValues(invalid.flatMap(({ markup }) => markup.annotations.map(({ type }) => String(type))))
  const unsupported = types.filter((type) => !isMarkupAnnotationType(type)).join(', ')
  return [
    ...(unnamed.length > 0 ? [`Import failed: ${unnamed.length} markup(s) are missing a name.`] : []),
    ...(invalid.length > 0
      ? [
          `Import failed: ${invalid.length} markup(s) contain unsupported annotations${unsupported && ` (${unsupported})`}.`,
        ]
      : []),
  ]
}

const isMarkup: Check = hasFields({ annotations: isListOf(hasFields({ type: isText })) })

async function readMarkups(archive: ReadonlyMap<string, Blob>): Promise<readonly ApiMarkup[]> {
  let content: { version?: unknown; markups?: unknown } | null
  try {
    content = JSON.parse((await archive.get('markups.json')?.text()) ?? 'null')
  } catch {
    content = null
  }
  if (content && content.version !== VERSION)
    throw new BadInputError('BAD_INPUT_UNSUPPORTED_VERSION', 'Unsupported version').withData({
      version: content.version,
    })
  if (!Array.isArray(content?.markups)) throw new BadInputError('BAD_INPUT_MALFORMED_ZIP', 'Malformed zip')
  return (content.markups as unknown[]).filter(isMarkup) as ApiMarkup[]
}

/** Takes the markups of a file into the library; returns those that weren't there yet. */
export async function importMarkupLibraryFile(file: Blob): Promise<readonly LibraryMarkup[]> {
  const archive = await unzipFile(file, LIMITS)
  const markups = await readMarkups(archive)
  if (markups.length === 0) {
    messageError('Markup import file is empty', TOAST)
    return []
  }
  const { valid, failures } = validateImportedMarkups(markups)
  for (const message of summariseMarkupImportErrors(failures)) messageError(message, TOAST)
  if (valid.length === 0) return []
  const known = new Set(Object.values(getMarkups(getState())).map(({ eTag }) => eTag))
  const fresh = valid.filter(({ eTag }) => !eTag || !known.has(eTag))
  if (fresh.length === 0) {
    messageInfo('No new markups to import.')
    return []
  }
  for (const key of resourcesOf(fresh)) {
    const content = archive.get(`Resources/${key}`)
    if (!content || (await getAnnotationResourceBlob(key))) continue
    const type = await findFileType(new File([content], key))
    await saveAnnotationResource(key, { file: new Blob([content], { type }) }, LIBRARY)
  }
  const imported = fresh.flatMap((markup) => {
    const read = markupFromApi(markup, {})
    return read ? [newLibraryMarkup(read)] : []
  })
  saveMarkups(imported)
  return imported
}

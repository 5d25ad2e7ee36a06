import type { AnnotationRecord, ResourceReference } from '@/annotations/records'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { UnexpectedError } from '@/core/errors'
import { blobToDataUrl } from '@/core/files/blobs'
import type { PageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { DAY_MS } from '@/core/values/numbers'
import type { MarkupCommand } from '@/documents/annotations/change-intents'
import { getAnnotationResourceBlob, uploadResource } from '@/documents/annotations/resources'
import { toApiAnnotation } from './annotation-records'
import { apiLayerId } from './layer-ids'
import type { PdfApiAnnotation } from './pdf-annotations'

const COMMAND_TYPE_TO_API = { add: 'AddAnnot', update: 'UpdateAnnot', del: 'DeleteAnnot' } as const

/** One change of a markup, as the server takes it. */
interface AnnotationCommand {
  readonly id: string
  readonly page: number
  readonly annotId: string
  readonly userId: string
  readonly commandType: (typeof COMMAND_TYPE_TO_API)[MarkupCommand['type']]
  readonly currentRevision?: number
  /** Refuses a change when somebody else's came first, and a new markup when it is there already. */
  readonly expectsRevision?: true
  readonly annotation?: PdfApiAnnotation
  readonly layerId?: string
}

/** What goes to the server at once for one page. */
export interface AnnotationCommandBatch {
  readonly commands: readonly AnnotationCommand[]
  /** The pictures that the new markups show; bytes as base64. */
  readonly resources: readonly { readonly id: string; readonly mimeType: string; readonly data: string }[]
}

export interface OutgoingCommand extends MarkupCommand {
  /** Stays the same when the command is sent again. */
  readonly id?: string
  readonly expectsRevision?: boolean
}

/** Updates carry the revision that they make, deletions the one that they take away. */
function revisionBefore({ type, annotation: { revision } }: MarkupCommand): number | undefined {
  if (type === 'add') return undefined
  return type === 'update' ? revision - 1 : revision
}

function toApiCommand(command: OutgoingCommand, pageKey: PageKey): AnnotationCommand {
  const { id = newId(), type, annotation, expectsRevision } = command
  const currentRevision = revisionBefore(command)
  const layerId = type === 'del' ? undefined : apiLayerId(annotation.layerId, type)
  return {
    id,
    page: pageKey.page,
    annotId: annotation.id,
    userId: annotation.userId,
    commandType: COMMAND_TYPE_TO_API[type],
    ...(currentRevision !== undefined && { currentRevision }),
    ...(type !== 'del' && expectsRevision && { expectsRevision }),
    ...(type !== 'del' && { annotation: toApiAnnotation(annotation, { pageKey }, type) }),
    ...(layerId !== undefined && { layerId }),
  }
}

export const filesOf = ({ resourceReferences, childAnnotations }: AnnotationRecord): ResourceReference[] => [
  ...(resourceReferences ?? []),
  ...(childAnnotations ?? []).flatMap(filesOf),
]

/**
 * The files of new markups that the server doesn't have yet, each once. It forgets those that nothing has shown for a day:
 * what comes back after that, by an undo or from the clipboard, brings its own along.
 */
export function filesToSend(commands: readonly MarkupCommand[]): ResourceReference[] {
  const added = commands.flatMap(({ type, annotation }) => {
    if (type !== 'add') return []
    const isOld = Date.parse(annotation.created) < Date.now() - DAY_MS
    return filesOf(annotation).filter(({ isRemote }) => !isRemote || isOld)
  })
  return [...new Map(added.map((file) => [file.key, file])).values()]
}

/** What one request carries besides the markups. Larger pictures go ahead, each by itself. */
const MOST_FILE_BYTES = 4 * 2 ** 20

/** They needn't go again when the rest fails. */
const sentAhead = new Set<string>()

async function packFiles(files: readonly ResourceReference[]): Promise<AnnotationCommandBatch['resources']> {
  const packed: { id: string; mimeType: string; data: string }[] = []
  let room = MOST_FILE_BYTES
  for (const { key, uri, mimeType, isRemote } of files) {
    if (sentAhead.has(key)) continue
    const blob = await getAnnotationResourceBlob(key, uri)
    if (!blob && isRemote) continue
    if (!blob) {
      const message = 'Annotation resource has no local bytes, sending the command without it'
      reportError(new UnexpectedError(message).withData({ key, mimeType: mimeType ?? 'image' }))
    } else if (blob.size > room) {
      await uploadResource(key, blob).catch(ignoreKnownFile)
      sentAhead.add(key)
    } else {
      room -= blob.size
      const type = blob.type || (mimeType ?? '')
      packed.push({ id: key, mimeType: type, data: (await blobToDataUrl(blob)).replace(/^[^,]*,/, '') })
    }
  }
  return packed
}

/** An id keeps its bytes: the server has had this file before. */
function ignoreKnownFile(failure: unknown): void {
  if ((failure as { status?: number }).status !== 409) throw failure
}

/** Writes what was done on a page as the server takes it, with the files that it doesn't have yet. */
export async function buildCommandBatch(
  pageKey: PageKey,
  commands: readonly OutgoingCommand[],
): Promise<AnnotationCommandBatch> {
  return {
    commands: commands.map((command) => toApiCommand(command, pageKey)),
    resources: await packFiles(filesToSend(commands)),
  }
}

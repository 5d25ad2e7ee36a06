import { type AnnotationRecord, isReferenceAnnotation, type ReferenceAnnotation } from '@/annotations/records'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { UnexpectedError } from '@/core/errors'
import { getState } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import type { MarkupCommand } from '@/documents/annotations/change-intents'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { getPageById } from '@/documents/store/pages-slice'
import { fromApiAnnotation } from './annotation-records'
import type { ReadOptions } from './conversion-options'
import type { PdfApiAnnotation } from './pdf-annotations'

const COMMAND_TYPE_FROM_API = { AddAnnot: 'add', UpdateAnnot: 'update', DeleteAnnot: 'del' } as const

/** What others did to a markup, or how the server has it. Some fields go by two names. */
export interface IncomingCommand {
  readonly commandType: keyof typeof COMMAND_TYPE_FROM_API
  readonly annotId?: string
  readonly annotationId?: string
  readonly currentRevision?: number
  readonly revision?: number
  readonly layerId?: string | null
  readonly annotation?: PdfApiAnnotation | null
  /** Where the files lie that the markup names. */
  readonly resources?: Readonly<Record<string, { readonly id: string; readonly uri?: string } | undefined>> | null
}

/** Says where the files lie; what the server doesn't name is gone. Parts of a markup have files of their own. */
const withFiles = (annotation: PdfApiAnnotation, resources: IncomingCommand['resources']): PdfApiAnnotation => ({
  ...annotation,
  resourceReferences: annotation.resourceReferences?.flatMap(
    (reference) => resources?.[typeof reference === 'string' ? reference : reference.id] ?? [],
  ),
  childAnnotations: annotation.childAnnotations?.map((child) => withFiles(child, resources)),
})

function settleAnnotation({
  annotation,
  resources,
  layerId,
  ...command
}: IncomingCommand): PdfApiAnnotation | undefined {
  if (!annotation) return undefined
  return {
    ...withFiles(annotation, resources),
    layerId: annotation.layerId ?? layerId,
    revision: command.currentRevision ?? command.revision,
  }
}

export function incomingCommandToChange(command: IncomingCommand, options: ReadOptions): MarkupCommand {
  const type = COMMAND_TYPE_FROM_API[command.commandType]
  const annotation = settleAnnotation(command)
  if (type !== 'del' && annotation) return { type, annotation: fromApiAnnotation(annotation, options) }
  // Nothing but its id is known of what was deleted, nor needed.
  return { type: 'del', annotation: { id: command.annotationId ?? command.annotId } as AnnotationRecord }
}

/** A markup that can't be read is left out: the others are none the worse for it. */
export function incomingPageCommandsToChanges(
  { pageId }: PageKey,
  commands: readonly IncomingCommand[],
): MarkupCommand[] {
  const turns = getPageById(pageId)(getState())?.dimensions?.turns ?? 0
  return commands.flatMap((command) => {
    try {
      return incomingCommandToChange(command, { pageId, turns })
    } catch (failure) {
      reportError(failure)
      return []
    }
  })
}

/**
 * The server knows the file's own markups only by their names. Completes them from the file; what the file no longer has
 * is left out.
 */
export async function resolveIncomingReferences(
  pageKey: PageKey,
  changes: readonly MarkupCommand[],
  document: Pick<DocumentHandle, 'data'>,
): Promise<MarkupCommand[]> {
  const { pageId, page } = pageKey
  const stored = getPageAnnotationMap(getState(), pageKey)

  async function findInFile({ referenceId, id }: ReferenceAnnotation): Promise<ReferenceAnnotation | undefined> {
    const { annotations } = await document.data()
    const inFile = Object.values(await annotations({ index: page - 1, pageId })).filter(isReferenceAnnotation)
    const found = inFile.find((record) => record.type === 'documentReference' && record.referenceId === referenceId)
    if (!found) reportError(new UnexpectedError('Reference annotation not found').withData({ referenceId, id }))
    return found
  }

  async function resolve(change: MarkupCommand): Promise<readonly MarkupCommand[]> {
    const { type, annotation } = change
    if (type !== 'del') {
      if (!isReferenceAnnotation(annotation) || annotation.type !== 'documentReference') return [change]
      const found = await findInFile(annotation)
      return found ? [{ type, annotation: { ...found, ...annotation } }] : []
    }
    const deleted = stored?.[annotation.id]
    if (!stored) return []
    if (!deleted || !isReferenceAnnotation(deleted) || deleted.type !== 'documentDereference') return [change]
    // The file's markup shows again.
    const found = await findInFile(deleted)
    return found
      ? [{ type, annotation: { ...found, id: deleted.id, type: 'documentDereference' } as AnnotationRecord }]
      : []
  }

  return (await Promise.all(changes.map(resolve))).flat()
}

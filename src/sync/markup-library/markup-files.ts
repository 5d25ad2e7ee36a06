import type { AnnotationRecord, ResourceReference } from '@/annotations/records'
import { hasStatus, UnexpectedError } from '@/core/errors'
import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { newId } from '@/core/values/ids'
import {
  findAnnotationFile,
  getAnnotationResourceBlob,
  getResourceDownloadUri,
  LOCAL_DOCUMENT_URI,
  saveAnnotationResource,
  uploadResource,
} from '@/documents/annotations/resources'
import { putDocumentFile } from '@/documents/storage/browser-storage'
import { filesOf } from '../server-annotations/outgoing-commands'
import type { LibraryMarkup } from './saved-markups'

/** Whose files they are. Those of a document go with it, and those of nobody are cleared away some day. */
const LIBRARY_ID = 'markup-library'

/** Keeps a file as long as the library may show it. */
export async function keepLibraryFile(key: string, file: Blob): Promise<ResourceReference> {
  if (file.type === PDF_MIME_TYPE) {
    await putDocumentFile(key, file.type, file, LIBRARY_ID)
    return { key, uri: LOCAL_DOCUMENT_URI + key, mimeType: file.type }
  }
  await saveAnnotationResource(key, { file }, { documentId: LIBRARY_ID })
  return { key }
}

async function copyFile(reference: ResourceReference): Promise<ResourceReference> {
  const file = await findAnnotationFile(reference.key, reference.uri).catch(() => null)
  return file ? keepLibraryFile(newId(), file) : reference
}

/** The markup with copies of its own, whatever becomes of the document that it comes from. */
export async function withOwnFiles(annotation: AnnotationRecord): Promise<AnnotationRecord> {
  const { resourceReferences, childAnnotations } = annotation
  return {
    ...annotation,
    ...(resourceReferences && { resourceReferences: await Promise.all(resourceReferences.map(copyFile)) }),
    ...(childAnnotations && { childAnnotations: await Promise.all(childAnnotations.map(withOwnFiles)) }),
  }
}

/** The server has every file before the markup that shows it. */
export async function uploadMarkupResources({ annotations }: LibraryMarkup): Promise<void> {
  for (const { key, uri, isRemote } of annotations.flatMap(filesOf)) {
    if (isRemote) continue
    const isThere = await getResourceDownloadUri(key).then(
      () => true,
      (failure) => {
        if (hasStatus(failure, 404)) return false
        throw failure
      },
    )
    if (isThere) continue
    const blob = await getAnnotationResourceBlob(key, uri)
    if (!blob) throw new UnexpectedError('Local resource not found').withData({ key, uri })
    await uploadResource(key, blob).catch((failure) => {
      if (!hasStatus(failure, 409)) throw failure
    })
  }
}

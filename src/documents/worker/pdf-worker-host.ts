import { annotationImageResources } from '../annotations/resources'
import { pdfDataCache } from './open-documents'
import { emitDownloadProgress, emitPagePart, setWorkerHost } from './pdf-sdk-client'

/** What the worker holds, which it can't let go of when it ends. */
const heldByWorker: string[] = []

async function releaseDocument(key: string): Promise<void> {
  const index = heldByWorker.indexOf(key)
  if (index < 0) return
  heldByWorker.splice(index, 1)
  await pdfDataCache.release(key)
}

/** Lets the worker ask for other documents and for pictures. */
export const connectWorkerHost = () =>
  setWorkerHost({
    closeUnusedDocuments: pdfDataCache.forceFreeUnusedResources,
    async forgetDocuments() {
      await pdfDataCache.expireAll()
      for (const key of [...heldByWorker]) await releaseDocument(key)
    },
    methods: {
      onDownloadProgress: emitDownloadProgress,
      onPagePart: emitPagePart,
      // Whoever wants to know has a worker of their own.
      onFileProgress: () => undefined,
      onSignatureEnd: () => undefined,
      getDocument(key, context) {
        heldByWorker.push(key)
        return pdfDataCache.get(key, context)
      },
      releaseDocument,
      async getImageFromResourceReference({ key }) {
        try {
          const { blob } = await annotationImageResources.get(key, key, true)
          return { arrayBuffer: await blob.arrayBuffer(), mimeType: blob.type }
        } finally {
          await annotationImageResources.release(key)
        }
      },
    },
  })

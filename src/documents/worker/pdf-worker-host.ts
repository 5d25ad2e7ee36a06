import { annotationImageResources } from '../annotations/resources'
import { pdfDataCache } from '../open-documents'
import { emitDownloadProgress, setWorkerHost } from './pdf-sdk-client'

setWorkerHost({
  closeUnusedDocuments: pdfDataCache.forceFreeUnusedResources,
  methods: {
    onDownloadProgress: emitDownloadProgress,
    getDocument: (key, context) => pdfDataCache.get(key, context),
    releaseDocument: (key) => pdfDataCache.release(key),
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

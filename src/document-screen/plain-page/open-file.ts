import { loadPart } from '@/core/async/load-part'
import { tellUser } from '@/core/storage/tell-user'

/** Keeps a file on this device as a document of its own, and shows it. */
export async function openFile(file: File): Promise<void> {
  try {
    const { createLocalDocument } = await loadPart(() => import('@/sync/local-documents'))
    await createLocalDocument({ file })
  } catch (failure) {
    console.error('Opening a file failed', failure)
    tellUser(`"${file.name}" could not be opened. Choose a PDF or a picture.`)
  }
}

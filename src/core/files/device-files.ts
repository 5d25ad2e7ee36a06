import { serialQueue } from '../async/calls'
import { appPlatform } from '../platform/platform'
import { blobToDataUrl } from './blobs'
import { downloadBlob, packFiles } from './downloads'

interface ShellPlugins {
  readonly Filesystem: {
    /** Fails where there is no such file. */
    stat(file: { readonly path: string; readonly directory: 'DOCUMENTS' }): Promise<unknown>
    writeFile(file: {
      readonly path: string
      /** Base64 */
      readonly data: string
      readonly directory: 'DOCUMENTS' | 'CACHE'
      readonly recursive: true
    }): Promise<{ readonly uri: string }>
  }
  readonly Share: {
    share(sheet: Readonly<Record<'url' | 'title' | 'text' | 'dialogTitle', string>>): Promise<unknown>
  }
}

/** What the phone shell lets the page do; it is in the page before any script of ours. */
function shellPlugins(): ShellPlugins {
  const { Capacitor } = globalThis as { Capacitor?: { readonly Plugins?: ShellPlugins } }
  if (!Capacitor?.Plugins) throw new Error('The phone shell lacks its plugins')
  return Capacitor.Plugins
}

async function writeToShell(file: File, directory: 'DOCUMENTS' | 'CACHE', path = file.name): Promise<string> {
  const data = (await blobToDataUrl(file)).replace(/^[^,]*,/, '')
  const { uri } = await shellPlugins().Filesystem.writeFile({ path, data, directory, recursive: true })
  return uri
}

/** The phone would write over a file of the same name, perhaps over the very original. */
async function freeName(name: string): Promise<string> {
  const [, start, extension] = /^(.*?)(\.[^.]*)?$/s.exec(name) ?? []
  for (let count = 1; ; count++) {
    const path = count === 1 ? name : `${start} (${count})${extension ?? ''}`
    const isTaken = await shellPlugins()
      .Filesystem.stat({ path, directory: 'DOCUMENTS' })
      .then(
        () => true,
        () => false,
      )
    if (!isTaken) return path
  }
}

/** One after the other: two of one name would find the same one free. */
const writeDocument = serialQueue()(async (file: File) => writeToShell(file, 'DOCUMENTS', await freeName(file.name)))

/** Ends when the phone has the file; a browser tells by itself how far its download is. */
export async function saveFile(file: File): Promise<void> {
  if (appPlatform() === 'phone') await writeDocument(file)
  else downloadBlob(file, file.name)
}

/** One as it is, several together in a ZIP of that name */
export async function saveFiles(files: readonly File[], zipName: string): Promise<void> {
  const [first] = files
  if (first) await saveFile(files.length === 1 ? first : await packFiles(files, zipName))
}

export function canShareFiles(): boolean {
  if (appPlatform() === 'phone') return true
  const sample = new File([''], 'file.pdf', { type: 'application/pdf' })
  return navigator.canShare?.({ files: [sample] }) ?? false
}

async function openShareSheet(file: File): Promise<unknown> {
  if (appPlatform() !== 'phone') return navigator.share({ files: [file] })
  const url = await writeToShell(file, 'CACHE')
  const words = { dialogTitle: 'Share PDF', title: 'Share your document', text: 'Share your PDF document' }
  return shellPlugins().Share.share({ url, ...words })
}

/** Opens the system's own way to hand on a file. False when the browser wants another click for that. */
export async function shareFile(file: File): Promise<boolean> {
  try {
    await openShareSheet(file)
  } catch (failure) {
    const { name, message } = failure as Error
    if (name === 'NotAllowedError') return false
    // The user has changed their mind; the phone shell tells it by its message alone.
    if (name !== 'AbortError' && message !== 'Share canceled') throw failure
  }
  return true
}

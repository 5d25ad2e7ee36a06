import { extensionForMimeType, getFileExtension, mimeTypeForExtension } from './file-types'

interface Candidate {
  readonly type: string
  readonly name?: string
}

const entriesOf = (accept: string) =>
  accept
    .toLowerCase()
    .split(',')
    .map((entry) => entry.trim())
    .filter(Boolean)

/** Whether an input with this `accept` attribute takes the file. Systems that don't know a type leave it empty. */
export function isAcceptedFile(accept: string, { type, name = '' }: Candidate): boolean {
  const extension = getFileExtension(name)
  const mimeType = type || mimeTypeForExtension(extension) || ''
  const entries = entriesOf(accept)
  return (
    entries.length === 0 ||
    entries.some((entry) => {
      if (entry.startsWith('.')) {
        return entry === `.${extension}` || (mimeType !== '' && mimeTypeForExtension(entry.slice(1)) === mimeType)
      }
      return entry.endsWith('/*') ? mimeType.startsWith(entry.slice(0, -1)) : entry === mimeType
    })
  )
}

/** "PDF, PNG" for people */
export function describeAccept(accept: string): string {
  const names = entriesOf(accept).map((entry) => {
    if (entry.startsWith('.')) return entry.slice(1).toUpperCase()
    if (entry.endsWith('/*')) return `any ${entry.slice(0, -2)}`
    return extensionForMimeType(entry)?.toUpperCase() ?? entry
  })
  return [...new Set(names)].join(', ')
}
